/*
 * Runs the round eraser and the footprints of a board's eraser over simple strokes and compares
 * the x or y of the points that are left. With ink 4 dip wide, each reach is the eraser's own size
 * plus 2. An empty list means that the stroke is gone, no list that it was never touched.
 */
import { describe, expect, it } from "vitest";
import type { Stroke, StrokePoint } from "../document/document.ts";
import { cutStrokeRects, type EraserMark } from "./eraserGeometry.ts";
import { createEraserTool } from "./eraserTool.ts";

const at = (x: number, y = 0): StrokePoint => ({ x, y, pressure: 0.5 });

/** Ink that is 4 dip wide everywhere. */
function line(...points: [x: number, y: number][]): Stroke {
  return {
    color: "#e53935",
    size: 4,
    kind: "pen",
    pointer: "pen",
    points: points.map(([x, y]) => ({ ...at(x, y), width: 4 })),
  };
}

/** Along the x axis, a point every 10 dip. */
const row = (count: number) =>
  line(...Array.from({ length: count }, (_, i): [number, number] => [i * 10, 0]));
/**
 * Turns the null of an untouched drawing into undefined, which the tables below expect.
 */
const xs = (strokes: Stroke[] | null) => strokes?.map((stroke) => stroke.points.map((point) => point.x));

describe("round eraser", () => {
  const eraser = createEraserTool(() => 10);

  it("cuts a stroke in two that keep its look, its points and its place", () => {
    const grouped = { ...row(11), shapeGroupId: "group" };
    const others = [line([0, 90], [9, 90]), line([0, 99], [9, 99])] as const;
    const left = eraser.apply([others[0], grouped, others[1]], [at(50)])!;
    expect(xs(left)).toEqual([
      [0, 9],
      [0, 10, 20, 30],
      [70, 80, 90, 100],
      [0, 9],
    ]);
    expect(left[1]).toEqual({ ...grouped, points: grouped.points.slice(0, 4) });
    // The very same point object, not an equal one: changedInk finds a piece in its old stroke by
    // the identity of its points.
    expect(left[1]!.points[0]).toBe(grouped.points[0]);
    expect([left[0], left[3]]).toEqual(others);
  });

  // The reach is 10 + 2 = 12 dip. A single point left over is dropped, so rubbing out 100 and 300
  // leaves nothing of four points. The sample at 50 touches no point, only the segment from 0 to
  // 100; that takes both its ends and leaves 200 and 300.
  it.each([
    ["a touched dot", line([0, 0]), [at(5)], []],
    ["every second point", line([0, 0], [100, 0], [200, 0], [300, 0]), [at(100), at(300)], []],
    ["the far end", row(6), [at(0, -10)], [[10, 20, 30, 40, 50]]],
    ["the middle of a long segment", line([0, 0], [100, 0], [200, 0], [300, 0]), [at(50)], [[200, 300]]],
    ["exactly in reach", line([0, 0], [0, 5]), [at(12)], []],
    ["just out of reach", line([0, 0], [0, 5]), [at(12.01)], undefined],
    ["in the box but off the ink", line([0, 0], [100, 100]), [at(90, 10)], undefined],
  ])("rubs out %s", (_case, stroke, samples, left) => {
    expect(xs(eraser.apply([stroke], samples))).toEqual(left);
  });

  it("goes on only from where it was, so that ink written behind it stays", () => {
    const path = eraser.begin([at(0), at(50)]);
    // The path ends at 50 already, so repeating that sample must add nothing.
    const added = eraser.extend(path, [at(50), at(100)]);
    expect(added.every(({ x }) => x > 50)).toBe(true);
    expect(added.at(-1)!.x).toBe(100);
    expect(eraser.extend(path, [at(100)])).toEqual([]);
    expect(eraser.apply([row(3)], [])).toBeNull();
  });

  it("leaves no ink on its way, however fast it moves", () => {
    const path = eraser.begin([at(0)]);
    // The path is copied before extend appends to it, so no point comes twice. The jump of 400 dip
    // is filled in steps of 4.
    expect(eraser.apply([row(41)], [...path, ...eraser.extend(path, [at(400)])])).toEqual([]);
  });
});

describe("footprints of a board's eraser", () => {
  const mark = (changes: Partial<EraserMark>): EraserMark => ({
    x: 50,
    y: 0,
    w: 36,
    h: 6,
    circle: false,
    ...changes,
  });

  // Lying, the mark reaches 18 + 2 = 20 dip along the ink and takes 30 to 70; standing, it reaches
  // 3 + 2 = 5 and takes only 50.
  it.each([
    [
      "lying along the ink",
      mark({}),
      [
        [0, 10, 20],
        [80, 90, 100],
      ],
    ],
    [
      "standing across it",
      mark({ rotationDeg: 90 }),
      [
        [0, 10, 20, 30, 40],
        [60, 70, 80, 90, 100],
      ],
    ],
    [
      "upright by its own sides",
      mark({ w: 6, h: 36 }),
      [
        [0, 10, 20, 30, 40],
        [60, 70, 80, 90, 100],
      ],
    ],
    [
      "a disc",
      mark({ circle: true }),
      [
        [0, 10, 20],
        [80, 90, 100],
      ],
    ],
    ["beside it", mark({ y: 5.01 }), undefined],
  ])("%s", (_case, footprint, left) => {
    expect(xs(cutStrokeRects(row(11), [footprint]))).toEqual(left);
  });

  it("sees a segment that crosses a turned mark with both ends outside", () => {
    // The ends at -50 and 50 lie outside the mark, so only the segment test can find it; both then
    // go.
    const crossing = line([0, -50], [0, 50], [0, 150], [0, 250]);
    const turned = mark({ x: 0, rotationDeg: 30 });
    expect(cutStrokeRects(crossing, [turned])?.map((piece) => piece.points.map((point) => point.y))).toEqual([
      [150, 250],
    ]);
    const beside = line([25, -50], [25, 50]);
    expect(cutStrokeRects(beside, [mark({ x: 0, rotationDeg: 90 })])).toBeNull();
  });
});
