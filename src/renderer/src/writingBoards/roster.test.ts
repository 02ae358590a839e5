/*
 * Checks with a fake host that a list with a lower seq never replaces a higher one.
 */
import { expect, it } from "vitest";
import type { BoardRosterSnapshot } from "../../../shared/boards.ts";
import { createBoardRoster } from "./roster.ts";

const list = (seq: number): BoardRosterSnapshot => ({ seq, found: 0, boards: [] });

it("keeps the newest list, whichever way it came", async () => {
  let push = (_: BoardRosterSnapshot) => {};
  let calls = 0;
  const roster = createBoardRoster({
    refreshBoards: async () => list(7),
    onBoardsChanged(listener) {
      push = listener;
      return () => {};
    },
  });
  const unsubscribe = roster.subscribe(() => calls++);
  push(list(9));
  // The refresh answers with seq 7 after 9 was pushed, so it is dropped without calling the
  // listener.
  await roster.refresh();
  expect([roster.current().seq, calls]).toEqual([9, 1]);
  // An equal seq is still accepted, which replaces the record.
  const again = list(9);
  push(again);
  expect(roster.current()).toBe(again);
  unsubscribe();
  roster.touch();
  expect(calls).toBe(2);
});
