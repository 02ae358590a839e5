/*
 * Joins the share card to the page: the share command first closes unpinned panels and then starts
 * it. Settings go in as functions, so each call reads the value of that moment, not that of
 * start-up.
 */
import { createShare, type ShareCard } from "../../phones/shareCard.ts";
import type { ClassroomPage } from "../feature.ts";

/** The board as a PDF for phones. */
export function joinShare(page: ClassroomPage): ShareCard {
  const { settings } = page;
  const card = createShare({
    doc: page.doc,
    color: () => settings.boardColor,
    grid: () => settings.boardGrid,
    mode: () => settings.shareMode,
    commit: page.surface.texts.commit,
    beforePdf: () => Promise.all(page.tell("beforeLongJob")),
  });
  page.add({
    commands: {
      share() {
        page.panels.closeUnpinned();
        void card.start();
      },
    },
    onLanguage: card.apply,
    onResize: card.layout,
    beforeExit: card.close,
  });
  return card;
}
