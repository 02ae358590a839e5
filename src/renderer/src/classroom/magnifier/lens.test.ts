/*
 * Checks the lens geometry with worked numbers, above all where a limit, a tie or a flip decides
 * the result.
 */
import { expect, test } from "vitest";
import { firstLens, hitCorner, lensSource, menuPlace, resizeTo } from "./lens.ts";

const area = { w: 1000, h: 800 };
const box = (x: number, y: number, w: number, h: number) => ({ x, y, w, h });
const lens = box(400, 300, 200, 100);

// A quarter of the shorter side: 1080 gives 270, 2160 gives 540 and is cut to 280, 300 gives 75
// and is raised to 120.
test.each([
  [1920, 1080, box(825, 405, 270, 270)],
  [3840, 2160, box(1780, 940, 280, 280)],
  [300, 300, box(90, 90, 120, 120)],
])("in a window of %i by %i the lens opens in the middle", (w, h, expected) => {
  expect(firstLens({ w, h })).toEqual(expected);
});

// At 399, 301 the lens would be 1 px thin, so it grows to 4 on the side of the held corner.
test.each([
  ["br", 700, 500, box(400, 300, 300, 200)],
  ["br", 100, 250, box(100, 250, 300, 50)],
  ["br", 399, 301, box(400, 300, 4, 4)],
  ["tl", 601, 399, box(596, 396, 4, 4)],
  ["tr", 5000, -50, box(400, 0, 600, 400)],
] as const)("the corner %s dragged to %i, %i leaves the opposite one in place", (corner, x, y, expected) => {
  expect(resizeTo(lens, corner, { x, y }, area)).toEqual(expected);
});

// The reach of 14 is inclusive; from the middle of a tiny box all corners are equally near and the
// last wins.
test("a press takes the nearest corner within reach", () => {
  expect(hitCorner(lens, { x: 614, y: 300 })).toBe("tr");
  expect(hitCorner(lens, { x: 615, y: 300 })).toBeUndefined();
  expect(hitCorner(box(10, 10, 4, 4), { x: 12, y: 12 })).toBe("br");
});

test("the lens shows its own middle, also of a picture that a resize has stretched", () => {
  expect(lensSource(lens, area, { w: 500, h: 800 })).toEqual(box(225, 325, 50, 50));
});

test.each([
  [lens, 430, 408],
  [box(0, 700, 40, 90), 4, 632],
  [box(960, 20, 40, 770), 856, 736],
])("the menu stays in the window", (at, x, y) => {
  expect(menuPlace(at, { w: 140, h: 60 }, area)).toEqual({ x, y });
});
