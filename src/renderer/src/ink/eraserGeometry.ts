import { clamp } from "../../../shared/clamp.ts";
import type { Bounds } from "../../../shared/size.ts";
import type { Point, Stroke } from "../document/document.ts";
import { turnPoint } from "../document/rotatedBox.ts";
import { distance } from "../document/vector.ts";
import { grow, inkBox, overlap } from "./inkBox.ts";
import { paintedInkWidth } from "./width.ts";

/** One footprint of a board's eraser: a disc of diameter w, or a rectangle turned clockwise on screen. */
export interface EraserMark {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
  readonly rotationDeg?: number;
  readonly circle: boolean;
  /** Where it leaves the ink alone. */
  readonly spared?: readonly Bounds[];
}

const parallel = 1e-10;

/** How far apart the positions of an eraser may lie without leaving ink between them. */
export function wayStep(radius: number): number {
  return clamp(radius * 0.38, 4, 22);
}

/** The positions of an eraser on its way to a new one, without the old one. */
export function eraserWay(from: Point, to: Point, step: number): Point[] {
  const count = Math.max(1, Math.ceil(distance(to, from) / step));
  return Array.from({ length: count }, (_, index) => {
    const share = (index + 1) / count;
    return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
  });
}

/** What an eraser touches; `half` is half the ink's painted width there. */
interface Footprint {
  touchesPoint(point: Point, half: number): boolean;
  touchesSegment(a: Point, b: Point, half: number): boolean;
}

/** The strokes with what is left of each in its place, or null when none was cut. */
export function cutEach(
  strokes: readonly Stroke[],
  cutOne: (stroke: Stroke) => Stroke[] | null,
): Stroke[] | null {
  let touched = false;
  const left = strokes.flatMap((stroke) => {
    const pieces = cutOne(stroke);
    if (pieces) touched = true;
    return pieces ?? stroke;
  });
  return touched ? left : null;
}

/** The pieces that the round eraser leaves of a stroke, or null when it touches none of it. */
export function cut(stroke: Stroke, samples: readonly Point[], radius: number): Stroke[] | null {
  return cutBy(stroke, {
    touchesPoint: (point, half) =>
      samples.some((sample) => (sample.x - point.x) ** 2 + (sample.y - point.y) ** 2 <= (radius + half) ** 2),
    touchesSegment: (a, b, half) => samples.some((sample) => distSq(sample, a, b) <= (radius + half) ** 2),
  });
}

/** The pieces that footprints leave of a stroke, or null when none touches it. */
export function cutStrokeRects(stroke: Stroke, marks: readonly EraserMark[]): Stroke[] | null {
  const box = inkBox(stroke);
  const close = marks.filter((mark) => {
    const reach = (mark.circle ? mark.w : Math.hypot(mark.w, mark.h)) / 2;
    return overlap(box, grow({ x: mark.x, y: mark.y, w: 0, h: 0 }, reach));
  });
  if (close.length === 0) return null;
  return cutBy(stroke, {
    touchesPoint: (point, half) =>
      close.some((mark) => !spares(mark, point) && insideOriented(point, mark, half)),
    touchesSegment: (a, b, half) =>
      close.some((mark) => !spares(mark, a) && !spares(mark, b) && segmentHitsOriented(a, b, mark, half)),
  });
}

function cutBy(stroke: Stroke, eraser: Footprint): Stroke[] | null {
  const { points } = stroke;
  const halves = points.map((point) => paintedInkWidth(stroke, point) / 2);
  const touched = points.map((point, index) => eraser.touchesPoint(point, halves[index]!));
  for (let next = 1; next < points.length; next++) {
    if (touched[next - 1] || touched[next]) continue;
    const half = Math.max(halves[next - 1]!, halves[next]!);
    if (eraser.touchesSegment(points[next - 1]!, points[next]!, half)) {
      touched[next - 1] = true;
      touched[next] = true;
    }
  }
  if (!touched.includes(true)) return null;

  const pieces: Stroke[] = [];
  let start = 0;
  for (let index = 0; index <= points.length; index++) {
    if (index < points.length && !touched[index]) continue;
    if (index - start >= 2) pieces.push({ ...stroke, points: points.slice(start, index) });
    start = index + 1;
  }
  return pieces;
}

/** Squared distance from a point to the nearest point of the segment from a to b. */
export function distSq(point: Point, a: Point, b: Point): number {
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  const length = dx * dx + dy * dy;
  const along = length < 1e-10 ? 0 : ((point.x - a.x) * dx + (point.y - a.y) * dy) / length;
  const t = clamp(along, 0, 1);
  return (point.x - a.x - t * dx) ** 2 + (point.y - a.y - t * dy) ** 2;
}

const spares = ({ spared = [] }: EraserMark, { x, y }: Point): boolean =>
  spared.some((box) => x > box.x && x < box.x + box.w && y > box.y && y < box.y + box.h);

/** The point as it lies to the mark once both are turned back, so that the mark's sides are upright. */
function upright(point: Point, mark: EraserMark): Point {
  return mark.rotationDeg ? turnPoint(point, mark, -mark.rotationDeg) : point;
}

function insideOriented(point: Point, mark: EraserMark, half: number): boolean {
  if (mark.circle) return distance(point, mark) <= mark.w / 2 + half;
  const { x, y } = upright(point, mark);
  return Math.abs(x - mark.x) <= mark.w / 2 + half && Math.abs(y - mark.y) <= mark.h / 2 + half;
}

function segmentHitsOriented(a: Point, b: Point, mark: EraserMark, half: number): boolean {
  if (mark.circle) return distSq(mark, a, b) <= (mark.w / 2 + half) ** 2;
  const from = upright(a, mark);
  const to = upright(b, mark);
  const halfWidth = mark.w / 2 + half;
  const halfHeight = mark.h / 2 + half;
  // Liang and Barsky's clip: the part of the segment, from 0 to 1, that lies within both pairs of sides.
  const range = { low: 0, high: 1 };
  return (
    clipLB(from.x - to.x, from.x - mark.x + halfWidth, range) &&
    clipLB(to.x - from.x, mark.x + halfWidth - from.x, range) &&
    clipLB(from.y - to.y, from.y - mark.y + halfHeight, range) &&
    clipLB(to.y - from.y, mark.y + halfHeight - from.y, range)
  );
}

function clipLB(p: number, q: number, range: { low: number; high: number }): boolean {
  if (Math.abs(p) < parallel) return q >= 0;
  if (p < 0) range.low = Math.max(range.low, q / p);
  else range.high = Math.min(range.high, q / p);
  return range.low <= range.high;
}
