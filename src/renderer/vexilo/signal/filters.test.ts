/*
 * Checks with worked readings that createAverage levels small noise but lets a jump through, and
 * that createFluctuation publishes the swing of each window.
 */
import { expect, test } from "vitest";
import { createAverage, createFluctuation } from "./filters.ts";

test("noise is averaged and a real change shows at once", () => {
  const average = createAverage(2, 40);
  expect(average([80, 80])).toEqual([80, 80]);
  // The limit is 40 / 4 = 10: 100 lies 15 off its average of 85 and stays, while 88 lies 6 off 82
  // and gives way.
  expect(average([100, 88])).toEqual([100, 82]);
  expect(average([7])).toEqual([7]);
  // The history holds the 82, not the 88.
  expect(average([80, 80])).toEqual([85, 80]);
});

test("a fluctuation covers nine readings and shares its last with the next", () => {
  const fluctuation = createFluctuation();
  // The first window spans 9 to 15, so 6; the second starts from that 15 and falls to 11, so 4.
  const readings = [10, 12, 9, 10, 10, 10, 10, 10, 15, ...Array(8).fill(11)];
  const published = readings.map((value) => fluctuation([value, 50], []));
  expect(published.flatMap((swings, i) => (swings ? [[i, swings.fluctuationX]] : []))).toEqual([
    [8, [6, 0]],
    [16, [4, 0]],
  ]);
});
