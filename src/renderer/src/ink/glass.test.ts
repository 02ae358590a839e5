/*
 * Checks the pure functions behind the look of meeting ink without a canvas: the lighter colour,
 * the noise slice and the groove's shades.
 */
import { expect, test } from "vitest";
import { grooveShades, previewColor, sliceAt } from "./glass.ts";

test("ink under the meeting pen is a little lighter than the colour it gets", () => {
  // Black goes 0.16 of the way to 255, which is 40.8 and rounds to 41, or 0x29.
  expect(["#000000", " #FF0000 ", "rgba(1,2,3,0.5)"].map(previewColor)).toEqual([
    "#292929",
    "#ff2929",
    "rgba(1,2,3,0.5)",
  ]);
});

test("the groove's light drifts along a stroke without jumps and is another one on each stroke", () => {
  expect(sliceAt({ x: 0, y: 0 })).toBe(0);
  // At whole numbers the noise is 0, which is the middle shade.
  expect(grooveShades([{ x: 0, y: 0 }], 54, 0)).toEqual([20]);

  // The points lie 3 apart, so a noise cell of 54 spans 18 of them.
  const line = Array.from({ length: 400 }, (_, index) => ({ x: index * 3, y: 0 }));
  const drift = (slice: number) => grooveShades(line, 54, slice);
  const shades = drift(sliceAt({ x: 120, y: 45 }));
  const steps = shades.slice(1).map((shade, index) => Math.abs(shade - shades[index]!));
  expect(Math.max(...steps)).toBeLessThanOrEqual(6);
  expect(Math.max(...shades) - Math.min(...shades)).toBeGreaterThan(15);
  expect(drift(3.4)).not.toEqual(shades);
});
