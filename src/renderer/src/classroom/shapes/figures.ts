/*
 * Computes the point rows of the figures, each from a box or from the two ends of a line. Most
 * corner lists are given in shares of the box or on a 24 by 24 grid, and `stretched` lays them
 * onto the box before the edges are sampled. Round parts are joined from arcs that omit their
 * starting point, so the piece before must supply it. Closed figures end on the point they began
 * with. Angles grow clockwise on the screen, because y points down, and minus a quarter turn is
 * the top.
 */
import { clamp } from "../../../../shared/clamp.ts";
import type { Point } from "../../document/document.ts";
import { type Bounds, pointBounds, radians } from "../../document/rotatedBox.ts";
import { across, advance, around, at, direction, distance } from "../../document/vector.ts";
import {
  closePath,
  type Ellipse,
  ellipseIn,
  mapStretch,
  type Path,
  sampleArcThrough,
  sampleBezier,
  sampleCircularArc,
  sampleClosed,
  sampleEllipse,
  sampleEllipticalArc,
  sampleLineSegment,
  sampleOpenLine,
  samplePolyline,
} from "./sampling.ts";

/* The outlines that take more than a list of corners. Some are designed on the grid of their glyph. */

const quarter = Math.PI / 2;
const grid: Bounds = { x: 0, y: 0, w: 24, h: 24 };
export const gridCenter = at(12, 12);

/**
 * A dash of 8 and a gap of 6 make up the period of 14.
 */
const dash = 8;
const dashPeriod = 14;
const longestHead = 16;
/** Half the width of an arrow's head, by its length. */
const barbSpread = 0.45;

type Pair = readonly [x: number, y: number];

const stretched = (box: Bounds, frame: Bounds, pairs: Pair[]): Path =>
  mapStretch(
    box,
    frame,
    pairs.map((pair) => at(...pair)),
  );

/** The corners are given in shares of the box's width and height. */
export const polygonIn = (box: Bounds, ...corners: Pair[]): Path =>
  sampleClosed(stretched(box, { x: 0, y: 0, w: 1, h: 1 }, corners));

export const sampleRectangle = (box: Bounds): Path => polygonIn(box, [0, 0], [1, 0], [1, 1], [0, 1]);

export function dashedLine(start: Point, end: Point): Path[] {
  const way = direction(start, end);
  const total = distance(start, end);
  // A length of 30 gives three dashes, at 0 to 8, 14 to 22 and 28 to 30, the last cut off at the
  // end. A length of zero gives none.
  return Array.from({ length: Math.ceil(total / dashPeriod) }, (_, index) => {
    const from = index * dashPeriod;
    return sampleOpenLine(advance(start, way, from), advance(start, way, Math.min(from + dash, total)));
  });
}

/** Barb, tip and barb. */
export function headCorners(from: Point, tip: Point, length: number): Path {
  const way = direction(from, tip);
  // Goes back from the tip by the length, then aside by 0.45 of it. A head of length 10 with its
  // tip at (40, 0), coming from the left, has barbs at (30, 4.5) and (30, -4.5).
  const barb = (side: number) => advance(advance(tip, way, -length), across(way), side * barbSpread * length);
  return [barb(1), tip, barb(-1)];
}

/**
 * The head takes a quarter of the line, so short arrows keep a visible shaft; from 64 on it stays
 * at 16.
 */
export const arrowHead = (from: Point, to: Point): Path =>
  samplePolyline(headCorners(from, to, Math.min(longestHead, distance(from, to) / 4)));

export function sampleRoundedRect(box: Bounds): Path {
  const { x, y, w, h } = box;
  const side = Math.min(w, h);
  if (side < 1) return sampleRectangle(box);
  // Normally a fifth of the shorter side: 100 by 40 gets a radius of 8.
  const radius = clamp(0.2 * side, 2, side / 2);
  const [left, top, right, bottom] = [x + radius, y + radius, x + w - radius, y + h - radius];
  const path = [at(left, y)];
  // Clockwise from the upper right. The last arc ends at `at(left, y)`, where the path began,
  // which closes it.
  for (const [index, center] of [
    at(right, top),
    at(right, bottom),
    at(left, bottom),
    at(left, top),
  ].entries()) {
    const from = (index - 1) * quarter;
    const bend = around(center, from, radius);
    // The segment omits both ends and the arc its start, so `bend` has to be added by hand, once.
    path.push(...sampleLineSegment(path.at(-1)!, bend), bend);
    path.push(...sampleCircularArc(center, radius, from, quarter));
  }
  return path;
}

export function semicircle({ x, y, w, h }: Bounds): Path {
  // The centre lies on the bottom edge and `ry` is the full height, so the upper half of this
  // ellipse fills the box. `closePath` then draws the base.
  const half = { center: at(x + w / 2, y + h), rx: Math.max(w / 2, 0.5), ry: Math.max(h, 0.5) };
  return closePath([at(x, y + h), ...sampleEllipticalArc(half, Math.PI, Math.PI)]);
}

/** Three quarters of an ellipse; the lower right one is missing. */
export function samplePacMan(box: Bounds): Path {
  const ellipse = ellipseIn(box);
  const { center, rx, ry } = ellipse;
  // The path runs from the top to the right, in to the centre, down to the bottom and round the
  // left side back to the top. `slice(1)` drops `rim(0)`, which the first arc has already reached.
  const rim = (angle: number) => around(center, angle, rx, ry);
  return [
    rim(-quarter),
    ...sampleEllipticalArc(ellipse, -quarter, quarter),
    ...samplePolyline([rim(0), center, rim(quarter)]).slice(1),
    ...sampleEllipticalArc(ellipse, quarter, Math.PI),
  ];
}

/** Corners at equal angles from the top; every second one lies at the share `inner` of the radii. */
export function regularPolygon({ center, rx, ry }: Ellipse, corners: number, inner = 1): Path {
  // With 10 corners and `inner` 0.42 the radii alternate between 1 and 0.42, which makes a star of
  // five points. An `inner` other than 1 needs an even number of corners to alternate all the way
  // round.
  return Array.from({ length: corners }, (_, index) => {
    const share = index % 2 === 0 ? 1 : inner;
    return around(center, (2 * Math.PI * index) / corners - quarter, rx * share, ry * share);
  });
}

export function sampleHeart(box: Bounds): Path {
  // Encloses the control points, not the curve, so the two lobes stay a little below the top of
  // the box.
  const frame = { x: 3.5, y: 3.5, w: 17, h: 18 };
  const path = stretched(box, frame, [[12, 21.5]]);
  function curveTo(...pairs: [Pair, Pair, Pair]): void {
    const [first, second, end] = stretched(box, frame, pairs);
    // Each curve starts from the last point so far, so the order of the four calls matters: up the
    // left side to the notch, then down the right.
    path.push(...sampleBezier([path.at(-1)!, first!, second!, end!]));
  }
  curveTo([6, 17.5], [3.5, 13], [3.5, 9.5]);
  curveTo([3.5, 6], [7, 3.5], [12, 6.5]);
  curveTo([17, 3.5], [20.5, 6], [20.5, 9.5]);
  curveTo([20.5, 13], [18, 17.5], [12, 21.5]);
  return path;
}

/**
 * Maps the whole grid, margins included. The bolt, spanning 8 to 16 of 24, covers only the middle
 * third of the width.
 */
const gridPolygon = (box: Bounds, ...corners: Pair[]): Path => sampleClosed(stretched(box, grid, corners));

export const sampleLightning = (box: Bounds): Path =>
  gridPolygon(box, [14, 3], [8, 13], [12, 13], [10, 21], [16, 11], [12, 11]);

/** What a smaller disc to its right leaves of a disc. */
export function sampleCrescent(box: Bounds): Path {
  const [outer, outerRadius] = [at(10.2, 12), 7.56];
  const [inner, innerRadius] = [at(14.16, 12), 0.82 * outerRadius];
  const apart = distance(outer, inner);
  // The law of cosines gives the angle at which the two circles cross, seen from the outer centre:
  // about 55 degrees above and below the horizontal.
  const horn = Math.acos((apart ** 2 + outerRadius ** 2 - innerRadius ** 2) / (2 * apart * outerRadius));
  const top = around(outer, -horn, outerRadius);
  const bottom = around(outer, horn, outerRadius);
  // The arcs are sampled at grid size and enlarged afterwards, so they need more points for a
  // larger box: a longer side of 400 gives about 22 times as many.
  const lengthScale = Math.max(Math.max(box.w, box.h) / 18, 1);
  const path = [
    top,
    ...sampleArcThrough(outer, outerRadius, Math.PI, top, bottom, lengthScale),
    ...sampleArcThrough(inner, innerRadius, Math.PI, bottom, top, lengthScale),
  ];
  // Measured anew, so that the crescent, unlike the bolt, reaches all sides of the box.
  return mapStretch(box, pointBounds(path)!, path);
}

/** Triangles on the grid. */
export const sunRays: Path[] = Array.from({ length: 8 }, (_, index) => {
  // Rays stand 45 degrees apart, the first pointing up. Each has its feet 18 degrees to either
  // side at radius 6.2 and its tip at 9.5.
  const corner = (aside: number, reach: number) =>
    around(gridCenter, radians(45 * index - 90 + aside), reach);
  return [corner(-18, 6.2), corner(0, 9.5), corner(18, 6.2)];
});

export function sampleSun(box: Bounds): Path[] {
  const paths = [sampleEllipse({ x: 7.5, y: 7.5, w: 9, h: 9 }), ...sunRays.map(sampleClosed)];
  // The frame is 12 plus and minus 9.5, so the tips of the upright and level rays touch the box.
  return paths.map((path) => mapStretch(box, { x: 2.5, y: 2.5, w: 19, h: 19 }, path));
}

export function sampleMedal(box: Bounds): Path[] {
  // Takes two opposite corners and samples after stretching, so the spacing of the points does not
  // grow with the box.
  const ring = (...corners: Pair[]) => sampleEllipse(pointBounds(stretched(box, grid, corners))!);
  return [
    ring([6.5, 2.5], [17.5, 13.5]),
    ring([9.5, 5.5], [14.5, 10.5]),
    gridPolygon(box, [9.5, 13], [6, 20], [8, 22.5], [10.5, 20], [11, 13.3]),
    gridPolygon(box, [13, 13.3], [14, 20], [16, 22.5], [18, 20], [14.5, 13]),
  ];
}
