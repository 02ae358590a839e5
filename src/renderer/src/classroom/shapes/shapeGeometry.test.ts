/*
 * Tests the outlines through `buildShapePaths` alone, without looking at the samplers behind it.
 * The general rules run over the kinds in `shapeKinds`, so a new kind is covered as soon as it
 * exists, and as a closed figure unless it is added to `lines`. The tables after them pin down
 * mirroring, measures and proportions with worked numbers.
 */
import { expect, test } from "vitest";
import type { Point } from "../../document/document.ts";
import { pointBounds } from "../../document/rotatedBox.ts";
import { at, distance, zero } from "../../document/vector.ts";
import { buildShapePaths, type ShapeKind, shapeKinds } from "./shapeGeometry.ts";

const fromOrigin = (kind: ShapeKind, x: number, y: number) => buildShapePaths(kind, zero, at(x, y));
/**
 * Points on straight edges lie at most 2 apart, so a place on an edge is within 1 of one of them;
 * the rest is for rounding.
 */
const passes = (paths: Point[][], place: Point) =>
  paths.flat().some((point) => distance(point, place) < 1.01);
const lines: ShapeKind[] = ["line", "dashedLine", "arrow", "doubleArrow"];
const figures = shapeKinds.filter((kind) => !lines.includes(kind));

test.each(shapeKinds)("%s: a tap draws nothing, the flattest drag something that can be stored", (kind) => {
  expect(fromOrigin(kind, 3, -3)).toEqual([]);
  for (const paths of [fromOrigin(kind, 4, 0), fromOrigin(kind, 0, -4)]) {
    // The extra `paths.length + 1` makes an empty result fail too, as the minimum is then 1.
    expect(Math.min(...paths.map((path) => path.length), paths.length + 1)).toBeGreaterThan(1);
    expect(paths.flat().every(({ x, y }) => Number.isFinite(x + y))).toBe(true);
  }
});

test.each(figures)("%s is closed, without gaps, and stays in the dragged box", (kind) => {
  // Dragged from the upper right to the lower left, so the box is 240 by 180 with its corner at
  // (100, 60).
  const paths = buildShapePaths(kind, at(340, 60), at(100, 240));
  expect(paths).toHaveLength(({ flame: 3, sun: 9, medal: 4 } as Record<string, number>)[kind] ?? 1);
  const { x, y, w, h } = pointBounds(paths.flat())!;
  // The four values are the margins on the left, top, right and bottom; a negative one means that
  // the outline sticks out.
  expect(Math.min(x - 100, y - 60, 340 - x - w, 240 - y - h)).toBeGreaterThan(-0.01);
  for (const path of paths) {
    expect(distance(path[0]!, path.at(-1)!)).toBeLessThan(0.01);
    // `slice(1)` shifts the index by one, so `path[index]` is the point before. For the sun, a
    // step of 2 on a frame of 19 grows to at most 2 * 240 / 19, about 25.3.
    const longest = Math.max(...path.slice(1).map((point, index) => distance(point, path[index]!)));
    // The sun is sampled before it is enlarged.
    expect(longest).toBeLessThan(kind === "sun" ? 26 : 4);
  }
});

test("only these figures turn over with the drag", () => {
  const turned = figures.filter((kind) => {
    // Both drags span the same box, so only an outline that follows the direction differs. The
    // order of points counts as well: the diamond looks the same, but starts at the bottom.
    const back = buildShapePaths(kind, at(200, 120), zero);
    return JSON.stringify(back) !== JSON.stringify(fromOrigin(kind, 200, 120));
  });
  expect(turned.join(" ")).toBe(
    "semicircle sector equilateralTriangle rightTriangle parallelogram diamond trapezoid rightTrapezoid lightning crescent",
  );
});

// For the sector, 85.4 is 50 + 50 * cos 45°, on the rim opposite the missing quarter. For the
// rounded rectangle the radius is 8, so the corner's arc passes 8 * (1 - cos 45°), about 2.34,
// from both edges.
test.each<[ShapeKind, start: Point, end: Point, on: Point, off: Point]>([
  ["rightTriangle", at(100, 100), zero, at(100, 0), at(0, 100)],
  ["rightTriangle", at(0, 100), at(100, 0), zero, at(100, 100)],
  ["sector", at(100, 100), zero, at(85.4, 85.4), at(14.6, 14.6)],
  ["semicircle", at(0, 100), at(100, 0), at(25, 0), at(25, 100)],
  ["crescent", at(100, 0), at(0, 100), at(100, 50), at(0, 50)],
  ["roundedRect", zero, at(100, 40), at(2.34, 2.34), zero],
])("%s dragged from %o to %o passes %o and not %o", (kind, start, end, on, off) => {
  const paths = buildShapePaths(kind, start, end);
  expect([passes(paths, on), passes(paths, off)]).toEqual([true, false]);
});

test("lines, dashes and heads have their measures", () => {
  expect(fromOrigin("line", 10, 0)[0]!.map(({ x }) => x)).toEqual([0, 2, 4, 6, 8, 10]);
  const ends = (path: Point[]) => [path[0]!.x, path.at(-1)!.x];
  expect(fromOrigin("dashedLine", 30, 0).flatMap(ends)).toEqual([0, 8, 14, 22, 28, 30]);
  const [, head] = fromOrigin("arrow", 40, 0);
  expect([head![0], head!.at(-1)]).toEqual([at(30, 4.5), at(30, -4.5)]);
  // A quarter of 100 would be 25, so the limit of 16 applies and the barbs stand at 84 and 16.
  expect(fromOrigin("doubleArrow", 100, 0).flatMap(ends)).toEqual([0, 100, 84, 84, 16, 16]);
});

// Flame and cloud keep their proportions and are centred, crescent and sun fill the box, and the
// bolt keeps the margins of its grid.
test.each<[ShapeKind, x: number, w: number]>([
  ["flame", 163, 74],
  ["cloud", 113, 173],
  ["crescent", 0, 400],
  ["sun", 0, 400],
  ["lightning", 133, 133],
])("%s in a box of 400 by 100 begins at %d and is %d wide", (kind, x, w) => {
  const bounds = pointBounds(fromOrigin(kind, 400, 100).flat())!;
  expect(Math.max(Math.abs(bounds.x - x), Math.abs(bounds.w - w))).toBeLessThan(1);
});
