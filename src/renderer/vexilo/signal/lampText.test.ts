/*
 * Pins the wording of lampText for each range of firmware numbers. Each row sets column fields, a
 * direction and a bar, and may add what the frame tells; the test fills in boards, readings and
 * power and compares the whole text.
 */
import { expect, test } from "vitest";
import type { LedPos } from "../../../shared/vexilo/signals.ts";
import { type ColumnState, createColumnState, type Direction } from "../core/columnState.ts";
import { lampText } from "./lampText.ts";

const gains = { autoRAgc: true };

test.each<[Partial<ColumnState>, Direction, number, string, Partial<LedPos>?]>([
  [{ firmwareNum: 4100 }, 1, 70, "X: T(Baord02-06)->R(Board02-06)"],
  [{ firmwareNum: 4100 }, 2, 67, "X: T(Baord02-03)->R(Board01-62)"],
  [{ firmwareNum: 4100 }, 0, 64, "X: T(Baord01-64)->R(Board02-05)"],
  [{ firmwareNum: 4200, ...gains }, 1, 20, "X: T(B02-04)->R(B02-04)(T11)"],
  [{ firmwareNum: 4200, ...gains, showAll: true }, 1, 20, "X: T(B02-04)->R(B02-04)(T11-R3)"],
  [{ firmwareNum: 4200, ...gains, zoom: true }, 1, 16, "X: T(B01-16)->R(B01-16)"],
  [{ firmwareNum: 4300, showAll: true }, 1, 33, "X: T(B02-01)->R(B02-01)"],
  [{ firmwareNum: 4400 }, 0, 12, "X: T(B01-12)->R(B04-02)", { iTPos: 12, iRPos: 50 }],
  [
    { firmwareNum: 4400 },
    0,
    12,
    "T(Baord01-02)->R(Board03-04)",
    { iMode: 1, iTBoard: 1, iTPos: 2, iRBoard: 3, iRPos: 4 },
  ],
  [{ firmwareNum: 4400 }, 0, 12, ""],
])("%j, direction %i, bar %i: %s", async (fields, direction, index, text, told) => {
  // Three boards of 16 put position 20 on board 2 as lamp 4, and position 50 on board 4 as lamp 2.
  const column = { ...createColumnState(), boardsX: [16, 16, 16], ...fields };
  // Five readings of 2 shift an early oblique beam by five lamps: 64 to 69, or 67 to 62.
  column.series.valueX = [2, 2, 2, 2, 2, 90];
  // 107 is 3 * 32 + 11, hence T11 and R3.
  column.series.powerX = Array(48).fill(107);
  const answer = await lampText(column, { coord: 0, direction, index }, async ({ textNo }) =>
    told && textNo === index - 1 ? { ok: true, ...(told as LedPos) } : { ok: false },
  );
  expect(answer).toBe(text);
});
