import type { BoardApi } from "../../../../shared/channels.ts";
import type { BoardRoster } from "../../writingBoards/roster.ts";

export type BoardKey = "clear" | "desktop" | "savePage" | "penWhite" | "prevPage" | "nextPage" | "ai";

interface ShortcutsHost {
  api: Pick<BoardApi, "onBoardsShortcut" | "ackBoardShortcut">;
  roster: Pick<BoardRoster, "current">;
  blocked(): boolean;
  run(key: BoardKey): void;
}

/** By the board's function number. */
const boardKeys: Partial<Record<number, BoardKey>> = {
  1: "clear",
  2: "desktop",
  3: "savePage",
  4: "penWhite",
  7: "prevPage",
  8: "nextPage",
  9: "ai",
};

/** The boards' hardware keys. A board acknowledges a key by flashing its lamp. */
export function bindMeetingShortcuts({ api, roster, blocked, run }: ShortcutsHost): void {
  api.onBoardsShortcut(({ deviceIndex, action }) => {
    const key = boardKeys[action];
    if (!key || !roster.current().boards.some((board) => board.deviceIndex === deviceIndex)) return;
    const free = !blocked();
    if (free) run(key);
    // After the colour key the lamp shows the new colour instead.
    if (key === "ai" || (free && key !== "penWhite")) api.ackBoardShortcut(deviceIndex);
  });
}
