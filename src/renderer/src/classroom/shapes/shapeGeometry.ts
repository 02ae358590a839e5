/*
 * Maps each kind of shape to the function that draws it and turns a drag into its strokes.
 * `buildShapePaths` works out the box, drops taps and passes start, end and box to the entry in
 * `outlines`. Lines use the two ends; the figures use the box, some of them mirrored to follow the
 * drag. The kinds and their order derive from the table, so a shape is added there.
 */
import type { Point } from "../../document/document.ts";
import { type Bounds, pointBounds } from "../../document/rotatedBox.ts";
import { at } from "../../document/vector.ts";
import { cloudPaths, flamePaths, sampleSvgUniform } from "./artwork.ts";
import {
  arrowHead,
  dashedLine,
  polygonIn,
  regularPolygon,
  sampleCrescent,
  sampleHeart,
  sampleLightning,
  sampleMedal,
  samplePacMan,
  sampleRectangle,
  sampleRoundedRect,
  sampleSun,
  semicircle,
} from "./figures.ts";
import { ellipseIn, type Path, sampleClosed, sampleEllipse, sampleOpenLine } from "./sampling.ts";

/** A drag shorter than this both ways, in dip, is a tap. */
const minSize = 4;

/**
 * `box` is the same whichever way the drag went; the direction survives only in `start` and `end`.
 * Mirroring subtracts from their sum: dragged from x 100 to x 0, a point at 25 moves to 75.
 */
interface Drag {
  start: Point;
  end: Point;
  box: Bounds;
}

type Outline = (drag: Drag) => Path[];

/** For an outline that follows the drag: it is built as if dragged down to the right, and mirrored. */
const anchorPaths =
  (build: (box: Bounds) => Path): Outline =>
  ({ start, end, box }) => [
    build(box).map(({ x, y }) =>
      at(end.x < start.x ? start.x + end.x - x : x, end.y < start.y ? start.y + end.y - y : y),
    ),
  ];

/** In the order of the picker. */
const outlines = {
  line: ({ start, end }) => [sampleOpenLine(start, end)],
  dashedLine: ({ start, end }) => dashedLine(start, end),
  arrow: ({ start, end }) => [sampleOpenLine(start, end), arrowHead(start, end)],
  // The second head swaps the ends, so that it points back at the start.
  doubleArrow: ({ start, end }) => [sampleOpenLine(start, end), arrowHead(start, end), arrowHead(end, start)],
  rectangle: ({ box }) => [sampleRectangle(box)],
  roundedRect: ({ box }) => [sampleRoundedRect(box)],
  ellipse: ({ box }) => [sampleEllipse(box)],
  semicircle: anchorPaths(semicircle),
  sector: anchorPaths(samplePacMan),
  equilateralTriangle: anchorPaths((box) => polygonIn(box, [0.5, 0], [1, 1], [0, 1])),
  rightTriangle: anchorPaths((box) => polygonIn(box, [0, 0], [0, 1], [1, 1])),
  parallelogram: anchorPaths((box) => polygonIn(box, [0.25, 0], [1, 0], [0.75, 1], [0, 1])),
  diamond: anchorPaths((box) => polygonIn(box, [0.5, 0], [1, 0.5], [0.5, 1], [0, 0.5])),
  trapezoid: anchorPaths((box) => polygonIn(box, [0.2, 0], [0.8, 0], [1, 1], [0, 1])),
  rightTrapezoid: anchorPaths((box) => polygonIn(box, [0, 0], [0.75, 0], [1, 1], [0, 1])),
  // The corners lie on the ellipse within the box, so the flat base ends at about 90 percent of
  // the height.
  pentagon: ({ box }) => [sampleClosed(regularPolygon(ellipseIn(box), 5))],
  star: ({ box }) => [sampleClosed(regularPolygon(ellipseIn(box), 10, 0.42))],
  heart: ({ box }) => [sampleHeart(box)],
  lightning: anchorPaths(sampleLightning),
  // Gives one stroke for each outline of the artwork, which stays upright whichever way it is
  // dragged.
  flame: ({ box }) => sampleSvgUniform(flamePaths, box),
  crescent: anchorPaths(sampleCrescent),
  sun: ({ box }) => sampleSun(box),
  cloud: ({ box }) => sampleSvgUniform(cloudPaths, box),
  medal: ({ box }) => sampleMedal(box),
} satisfies Record<string, Outline>;

export type ShapeKind = keyof typeof outlines;

/**
 * `Object.keys` keeps the order in which these names are written, and the type of the table
 * guarantees the cast.
 */
export const shapeKinds = Object.keys(outlines) as readonly ShapeKind[];

/** The outline that a drag draws, one path for each stroke; none for a tap. */
export function buildShapePaths(kind: ShapeKind, start: Point, end: Point): Path[] {
  const box = pointBounds([start, end])!;
  // Both sides must be short to make a tap: a level drag of 4 by 0 still draws.
  return box.w < minSize && box.h < minSize ? [] : outlines[kind]({ start, end, box });
}
