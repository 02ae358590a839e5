import type { Point, Stroke } from "../board/document.ts";
import { type Bounds, pointBounds, turnPoint } from "../board/rotatedBox.ts";
import { boardZoomScale } from "../board/zoom.ts";
import { inkWidth, paintedInkWidth } from "./width.ts";

/** One footprint of a board's eraser: a disc of diameter w, or a rectangle turned clockwise on screen. */
export interface EraserMark {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
  readonly rotationDeg?: number;
  readonly circle: boolean;
}

const parallel = 1e-10;

/** What an eraser touches; `grow` is half the ink's painted width there. */
interface Footprint {
  touchesPoint(point: Point, grow: number): boolean;
  touchesSegment(a: Point, b: Point, grow: number): boolean;
}

/** The pieces that the round eraser leaves of a stroke, or null when it touches none of it. */
export function cut(stroke: Stroke, samples: readonly Point[], radius: number): Stroke[] | null {
  return cutBy(stroke, {
    touchesPoint: (point, grow) =>
      samples.some((sample) => (sample.x - point.x) ** 2 + (sample.y - point.y) ** 2 <= (radius + grow) ** 2),
    touchesSegment: (a, b, grow) => samples.some((sample) => distSq(sample, a, b) <= (radius + grow) ** 2),
  });
}

/** The pieces that footprints leave of a stroke, or null when none touches it. */
export function cutStrokeRects(stroke: Stroke, marks: readonly EraserMark[]): Stroke[] | null {
  const box = strokeBox(stroke);
  if (!box) return null;
  const close = marks.filter((mark) => {
    const reach = (mark.circle ? mark.w : Math.hypot(mark.w, mark.h)) / 2;
    return near(box, { x: mark.x, y: mark.y, w: 0, h: 0 }, reach);
  });
  if (close.length === 0) return null;
  return cutBy(stroke, {
    touchesPoint: (point, grow) => close.some((mark) => insideOriented(point, mark, grow)),
    touchesSegment: (a, b, grow) => close.some((mark) => segmentHitsOriented(a, b, mark, grow)),
  });
}

function cutBy(stroke: Stroke, eraser: Footprint): Stroke[] | null {
  const { points } = stroke;
  const halves = points.map((point) => paintedInkWidth(stroke, point) / 2);
  const touched = points.map((point, index) => eraser.touchesPoint(point, halves[index]!));
  for (let next = 1; next < points.length; next++) {
    if (touched[next - 1] || touched[next]) continue;
    const grow = Math.max(halves[next - 1]!, halves[next]!);
    if (eraser.touchesSegment(points[next - 1]!, points[next]!, grow)) {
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

/** The box of a stroke's points, and half its greatest width before zoom. */
export interface StrokeBox extends Bounds {
  half: number;
}

/** A stroke on a page never changes, so its box is worked out once; a move of the eraser asks for every box. */
const boxes = new WeakMap<Stroke, StrokeBox>();

export function strokeBox(stroke: Stroke): StrokeBox | undefined {
  const known = boxes.get(stroke);
  if (known) return known;
  const bounds = pointBounds(stroke.points);
  if (!bounds) return undefined;
  const width = stroke.points.reduce((widest, point) => Math.max(widest, inkWidth(stroke, point)), 0);
  const box = { ...bounds, half: width / 2 };
  boxes.set(stroke, box);
  return box;
}

/** Whether painted ink in the box may lie within the radius of anything in the band. */
export function near(box: StrokeBox, band: Bounds, radius: number): boolean {
  const reach = radius + box.half / boardZoomScale();
  return (
    box.x - reach <= band.x + band.w &&
    box.x + box.w + reach >= band.x &&
    box.y - reach <= band.y + band.h &&
    box.y + box.h + reach >= band.y
  );
}

/** Squared distance from a point to the nearest point of the segment from a to b. */
export function distSq(point: Point, a: Point, b: Point): number {
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  const length = dx * dx + dy * dy;
  const along = length < 1e-10 ? 0 : ((point.x - a.x) * dx + (point.y - a.y) * dy) / length;
  const t = Math.min(1, Math.max(0, along));
  return (point.x - a.x - t * dx) ** 2 + (point.y - a.y - t * dy) ** 2;
}

/** The point as it lies to the mark once both are turned back, so that the mark's sides are upright. */
function upright(point: Point, mark: EraserMark): Point {
  return mark.rotationDeg ? turnPoint(point, mark, -mark.rotationDeg) : point;
}

export function insideOriented(point: Point, mark: EraserMark, grow: number): boolean {
  if (mark.circle) return Math.hypot(point.x - mark.x, point.y - mark.y) <= mark.w / 2 + grow;
  const { x, y } = upright(point, mark);
  return Math.abs(x - mark.x) <= mark.w / 2 + grow && Math.abs(y - mark.y) <= mark.h / 2 + grow;
}

export function segmentHitsOriented(a: Point, b: Point, mark: EraserMark, grow: number): boolean {
  if (mark.circle) return distSq(mark, a, b) <= (mark.w / 2 + grow) ** 2;
  const from = upright(a, mark);
  const to = upright(b, mark);
  const halfWidth = mark.w / 2 + grow;
  const halfHeight = mark.h / 2 + grow;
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
