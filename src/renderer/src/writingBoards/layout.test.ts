/*
 * Checks how a position number becomes a rectangle on the canvas, how board fractions map into it,
 * and which divider lines a set of positions yields.
 */
import { expect, it } from "vitest";
import { contentRect, dividerLines, mapInto } from "./layout.ts";

it("puts a board's points into its letterbox", () => {
  // The slot is 960 by 1080; a 16:9 board fills its width, is 540 high and leaves 270 above and
  // below.
  const left = contentRect(1, 1600, 900, 1920, 1080)!;
  expect(left).toEqual({ x: 0, y: 270, w: 960, h: 540 });
  expect(contentRect(3, 1600, 900, 1920, 1080)).toEqual({ x: 480, y: 0, w: 960, h: 540 });
  expect(mapInto(left, 0.5, 0.5)).toEqual({ x: 480, y: 540 });
  expect(mapInto(left, -0.2, 1.3)).toEqual({ x: 0, y: 810 });
});

it("gives a board of unknown size its whole slot, and one without a slot nothing", () => {
  expect(contentRect(7, 0, 0, 1000, 600)).toEqual({ x: 500, y: 0, w: 500, h: 300 });
  for (const position of [0, 19]) expect(contentRect(position, 0, 0, 1000, 600)).toBeUndefined();
  expect(contentRect(5, 0, 0, 0, 0)).toBeUndefined();
});

// Only the first matching template in the divider order supplies lines, so 18 outranks 4; unknown
// position 0 adds nothing.
it.each([
  [
    [1, 6],
    [
      [true, 0.5],
      [false, 0.5],
    ],
  ],
  [
    [4, 18],
    [
      [true, 0.333],
      [true, 0.667],
      [false, 0.5],
    ],
  ],
  [
    [0, 11],
    [
      [false, 0.333],
      [false, 0.667],
    ],
  ],
  [[0, 5], []],
])("boards at %j are parted by %j", (positions, lines) => {
  expect(dividerLines(positions).map(({ vertical, at }) => [vertical, at])).toEqual(lines);
});
