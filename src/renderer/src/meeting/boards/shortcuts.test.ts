/*
 * Binds the shortcuts to a fake board API that delivers a single key press while binding, and
 * compares the run keys and lamp flashes gathered in one shared list, order included.
 */
import { expect, test } from "vitest";
import type { BoardCard } from "../../../../shared/boards.ts";
import { bindMeetingShortcuts } from "./shortcuts.ts";

// The roster holds board 0 alone, so the row for board 1 expects nothing.
test.each([
  [0, 1, false, ["clear", "flash"]],
  [0, 1, true, []],
  [0, 4, false, ["penWhite"]],
  [0, 9, true, ["flash"]],
  [0, 5, false, []],
  [1, 1, false, []],
])("board %i, key %i, under a dialog: %s", (deviceIndex, action, blocked, expected) => {
  const done: string[] = [];
  bindMeetingShortcuts({
    api: {
      onBoardsShortcut(press) {
        press({ deviceIndex, action });
        return () => {};
      },
      ackBoardShortcut: () => done.push("flash"),
    },
    roster: { current: () => ({ seq: 1, found: 1, boards: [{ deviceIndex: 0 } as BoardCard] }) },
    blocked: () => blocked,
    run: (key) => done.push(key),
  });
  expect(done).toEqual(expected);
});
