/*
 * Connects the sub-board panel to the page's command, menu mark and events. A change of size or
 * background repaints it, and a replaced document resets it.
 */
import { maxSubBoardPages } from "../../storage/boardFile/format.ts";
import { notify } from "../../ui/notice.ts";
import type { ClassroomPage } from "../feature.ts";
import type { MoreMenu } from "../menus/moreMenu.ts";
import { createSubBoardPanel } from "./subBoardPanel.ts";

/** A window that comes back takes a moment to reach its size. */
const unparkDelayMs = 500;

export function joinSubBoard(page: ClassroomPage, moreMenu: MoreMenu): void {
  const subBoard = createSubBoardPanel({
    doc: page.doc,
    settings: page.settings,
    setActive: (on) => moreMenu.setActive("subBoard", on),
    warnMaxPages: () => void notify("message.max_pages_reached", { args: [maxSubBoardPages] }),
  });
  page.add({
    commands: { subBoard: subBoard.toggle },
    onLanguage: subBoard.apply,
    onResize: subBoard.refresh,
    onBackground: subBoard.refresh,
    onDesktop(away) {
      // Asks again when the delay is over: whoever left once more within it doesn't get the panel
      // back yet. Unpark itself opens only a parked panel.
      if (!away) setTimeout(() => page.isAway() || subBoard.unpark(), unparkDelayMs);
    },
    onWorkFinished: subBoard.finish,
    onDocumentReplaced: subBoard.replaced,
  });
}
