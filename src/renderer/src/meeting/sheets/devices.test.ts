/*
 * Checks how firmware text is cut from an id line and which positions are sent when a board is
 * given a new place. The helper `choose` runs `applyProjection` against a fake roster whose
 * refresh fails, so the results come from the local logic alone.
 */
import { expect, test } from "vitest";
import type { BoardCard } from "../../../../shared/boards.ts";
import { firmwareOf } from "./firmware.ts";
import { applyProjection } from "./projection.ts";

test.each([
  ["0102&1A2B | 3C4D&5E6F", "0102 · 1A2B"],
  ["0102&0000 | 3C4D&5E6F", "0102"],
  ["1A2B | 3C4D&5E6F", "1A2B"],
  ["0102&3C4D&5E6F", ""],
])("the firmware of %s", (idLine, firmware) => expect(firmwareOf(idLine)).toBe(firmware));

/** Gives the first board the position while the host's list can't be had. */
async function choose(positions: number[], position: number, boardAnswers = true) {
  const boards = positions.map(
    (own, index) => ({ path: `${index}`, position: own, connected: true, ready: true }) as BoardCard,
  );
  const [sent, shown]: [number[], number[][]] = [[], []];
  const roster = {
    current: () => ({ seq: 1, found: boards.length, boards }),
    refresh: () => Promise.reject(new Error("scan")),
    touch: () => shown.push(boards.map((board) => board.position)),
  };
  // `push` returns the new length, so the comparison is always true and the answer is
  // `boardAnswers`.
  const setBoardPosition = async (_path: string, next: number) => sent.push(next) > 0 && boardAnswers;
  await applyProjection({ setBoardPosition }, roster, { path: "0", position });
  return { sent, shown };
}

// With [5, 2] and 1 the second board is already opposite, so nothing is sent to it; a board at 0
// is in no pair and stays there.
test.each([
  [[5, 5], 1, [1, 2]],
  [[1, 2], 2, [2, 1]],
  [[5, 2], 1, [1]],
  [[1, 2], 5, [5, 5]],
  [[1, 0], 2, [2]],
])("of boards at %j the first goes to %i: %j are sent", async (positions, position, sent) => {
  expect((await choose(positions, position)).sent).toEqual(sent);
});

test("a board that does not take its position leaves both where they were", async () => {
  expect(await choose([5, 5], 1, false)).toEqual({
    sent: [1],
    shown: [
      [1, 2],
      [5, 5],
    ],
  });
});
