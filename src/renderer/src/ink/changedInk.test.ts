/*
 * Compares lists of strokes before and after an edit and checks where changedInk reports a
 * difference. Cuts come from the real eraser, so their pieces share points with the stroke they
 * came from. Strokes are told apart by identity: a spread copy counts as another stroke even if it
 * looks the same.
 */
import { expect, test } from "vitest";
import type { Stroke } from "../document/document.ts";
import { changedInk } from "./changedInk.ts";
import { createEraserTool } from "./eraserTool.ts";
import { overlap } from "./inkBox.ts";

/** Along the x axis, a point every 4 dip. */
const row = (y: number, look: Partial<Stroke> = {}): Stroke => ({
  color: "#000000",
  size: 2,
  kind: "pen",
  pointer: "pen",
  points: Array.from({ length: 500 }, (_, index) => ({ x: 4 * index, y, pressure: 0.5 })),
  ...look,
});

const rub = (strokes: Stroke[], x: number, y: number) =>
  createEraserTool(() => 20).apply(strokes, [{ x, y }])!;

/** From where to where along the x axis something changed at a height. */
function changedAt(y: number, before: Stroke[], after: Stroke[]): [from: number, to: number] | undefined {
  const places = changedInk(before, after)!.places.filter((place) =>
    overlap(place, { x: -99, y, w: 9999, h: 1 }),
  );
  if (places.length === 0) return undefined;
  return [Math.min(...places.map(({ x }) => x)), Math.max(...places.map(({ x, w }) => x + w))];
}

test("a cut, its undo and a second cut change the ink only around the eraser", () => {
  const drawing = [row(0), row(100, { glass: true }), row(200)];
  const once = rub(drawing, 1000, 100);
  const twice = rub(once, 400, 100);
  for (const [before, after, x] of [
    [drawing, once, 1000],
    [once, drawing, 1000],
    [once, twice, 400],
    [twice, once, 400],
  ] as const) {
    const [from, to] = changedAt(100, before, after)!;
    // An edge may lie further out than the eraser's 20 dip, since the box runs to the nearest
    // points that were kept and two more beyond, 8 dip here.
    for (const [edge, side] of [
      [from, x - 20],
      [to, x + 20],
    ] as const)
      expect(Math.abs(edge - side)).toBeLessThan(40);
    expect(changedAt(0, before, after) ?? changedAt(200, before, after)).toBeUndefined();
  }
  expect(changedInk(drawing, drawing)).toEqual({ places: [], partial: true });
});

test("ink that looks otherwise, lies elsewhere or is there twice changed along its whole line", () => {
  const [line, other] = [row(0), row(100)];
  const whole = (before: Stroke[], after: Stroke[]) => {
    const [from, to] = changedAt(0, before, after)!;
    expect([from < 0, to > 1996]).toEqual([true, true]);
  };
  whole([line, other], [{ ...line, color: "#ff0000" }, other]);
  // The copy has one common stroke below it where the old line had none, so it can't pass for the
  // same ink.
  whole([line, other], [other, { ...line }]);
  // The first copy takes up the old line as its piece; the second finds none left and counts as
  // new along its whole length.
  whole([line], [{ ...line }, { ...line }]);
  whole([line], []);
  expect(changedInk([line, other], [other, line])).toBeUndefined();
  expect(changedInk([line], [other])!.partial).toBe(false);
});

test("where a cut stroke crosses itself it now is two strokes", () => {
  const points = Array.from({ length: 200 }, (_, index) => ({
    x: 300 + 200 * Math.sin(index / 20),
    y: 300 + 200 * Math.sin(index / 10),
    pressure: 0.5,
  }));
  const eight = [{ ...row(0), points }];
  // The eraser rubs the right-hand tip, 200 dip from the crossing at (300, 300). The path passes
  // that tip near points 31 and 157, so both passes are cut and the lines that meet in the middle
  // belong to different pieces.
  const { places } = changedInk(eight, rub(eight, 500, 300 + 200 * Math.sin(Math.PI)))!;
  expect(places.some((place) => overlap(place, { x: 299, y: 299, w: 2, h: 2 }))).toBe(true);
});
