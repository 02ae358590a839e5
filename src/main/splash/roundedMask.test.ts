/*
 * Checks the insets of the mask's rows, their symmetry and the limits of the radius.
 */
import { expect, test } from "vitest";
import { roundedMask } from "./roundedMask.ts";

test.each([
  [12, [9, 6, 5, 4, 3, 2, 1, 1, 1, 0, 0, 0]],
  [16, [12, 9, 7, 6, 5, 4, 3, 2, 2, 1, 1, 1, 0, 0, 0, 0]],
])("corners of %i pixels are cut row by row, alike on top and at the bottom", (radius, insets) => {
  const rows = roundedMask(100, 60, radius);
  // For radius 12 the top row lies 11.5 from the circle's centre: 12 - sqrt(144 - 132.25) is about
  // 8.6, so 9.
  expect(rows.slice(0, radius).map((row) => row.x)).toEqual(insets);
  expect(rows.map((row) => row.x)).toEqual(rows.map((row) => row.x).reverse());
  expect(rows.every((row, y) => row.y === y && row.width === 100 - 2 * row.x)).toBe(true);
  expect(rows).toHaveLength(60);
});

test("a radius beyond half the shorter side ends there", () => {
  // Half of 9 is rounded down, so 30 becomes 4.
  expect(roundedMask(40, 9, 30)).toEqual(roundedMask(40, 9, 4));
  expect(roundedMask(40, 9, -1).every((row) => row.x === 0)).toBe(true);
});
