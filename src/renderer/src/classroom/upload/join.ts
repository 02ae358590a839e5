/*
 * Connects the upload card to the page: the card gets the document, the board and its painting
 * functions, and the page gets a command plus the hooks that relabel, move, hold and close the
 * card.
 */
import type { ShareCard } from "../../phones/shareCard.ts";
import type { ClassroomPage } from "../feature.ts";
import { createUpload } from "./uploadCard.ts";

/** Pictures, texts and files from phones. */
export function joinUpload(page: ClassroomPage, share: ShareCard): void {
  const { surface } = page;
  const card = createUpload({
    api: page.api,
    doc: page.doc,
    history: page.history,
    board: surface.canvas,
    boardColor: () => page.settings.boardColor,
    paint: surface.paintStill,
    paintNewest: surface.texts.paintNewest,
    refresh: () => page.tell("onLookChanged"),
    shareLift: share.autoHeight,
    selectImage: (item) => page.selectArrived((selection) => selection.selectImages([item])),
  });
  page.add({
    commands: {
      upload() {
        // Pinned panels may stay; the rest close before the card starts.
        page.panels.closeUnpinned();
        void card.start();
      },
    },
    onLanguage: card.apply,
    onResize: card.layout,
    beforeExit: card.close,
    onLossAsked: card.hold,
    onLeaving: card.hold,
  });
}
