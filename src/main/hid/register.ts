/*
 * Ties the board service to the page channels: requests from the pages are answered, while frames,
 * outlines, shortcuts and new lists are pushed to them. The two lamp channels are heard only in a
 * meeting edition.
 */
import { channels } from "../../shared/channels.ts";
import { answer, listen } from "../channels.ts";
import { pushToPages } from "../pageWindows.ts";
import type { Host } from "../service.ts";

/** Brings the writing boards to the pages. */
export function registerBoards({ boards, edition, add }: Host): void {
  answer(channels.refreshBoards, boards.refreshBoards);
  answer(channels.setBoardPosition, boards.setBoardPosition);
  answer(channels.clearBoardPosition, boards.clearBoardPosition);
  boards.startFrames((frame) => pushToPages(channels.onBoardsFrame, frame));
  boards.startHulls((hull) => pushToPages(channels.onBoardsHull, hull));
  boards.startShortcuts((shortcut) => pushToPages(channels.onBoardsShortcut, shortcut));
  boards.startBoardWatch((snapshot) => pushToPages(channels.onBoardsChanged, snapshot));
  if (edition.meeting) {
    listen(channels.ackBoardShortcut, boards.pulseShortcutLed);
    listen(channels.setMeetingPenLamp, boards.setMeetingPenLamp);
  }
  // On macOS stop is also told when the last page closes and the program stays, so it ends no more
  // than the lamp's keep-alive.
  add({ stop: () => boards.setMeetingPenLamp(null), close: boards.closeBoards });
}
