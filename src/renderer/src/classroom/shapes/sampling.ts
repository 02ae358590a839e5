import type { Point } from "../../document/document.ts";
import type { Bounds } from "../../document/rotatedBox.ts";
import { advance, around, at, bearing, between, direction, distance } from "../../document/vector.ts";

/*
 * Lines and curves as close rows of points, which ink follows like handwriting. A curve leaves out the point it starts
 * from, so that pieces can be joined. Angles are in radians.
 */

export type Path = Point[];

/** In dip along straight edges; arcs take half of it. */
const sampleStep = 2;
const curveStep = sampleStep / 2;
const fullTurn = 2 * Math.PI;

/** The points at the shares 1/count to 1 of a way. */
export const steps = (count: number, pointAt: (share: number) => Point): Path =>
  Array.from({ length: count }, (_, index) => pointAt((index + 1) / count));

/** Without either end. */
export function sampleLineSegment(from: Point, to: Point): Path {
  const way = direction(from, to);
  const length = distance(from, to);
  const points: Path = [];
  for (let gone = sampleStep; gone < length; gone += sampleStep) points.push(advance(from, way, gone));
  return points;
}

export function samplePolyline(vertices: Path): Path {
  return vertices.flatMap((vertex, index) => [
    ...sampleLineSegment(vertices[index - 1] ?? vertex, vertex),
    vertex,
  ]);
}

export const sampleOpenLine = (start: Point, end: Point): Path => samplePolyline([start, end]);

export const sampleClosed = (corners: Path): Path => samplePolyline([...corners, ...corners.slice(0, 1)]);

/** Leads a path back to its first point unless it ends there. */
export function closePath(path: Path): Path {
  const first = path[0]!;
  const last = path.at(-1)!;
  return distance(first, last) > 0.01 ? [...path, ...sampleLineSegment(last, first), first] : path;
}

export function sampleCircularArc(center: Point, radius: number, from: number, sweep: number): Path {
  const count = Math.max(3, Math.ceil((radius * sweep) / curveStep));
  return steps(count, (share) => around(center, from + sweep * share, radius));
}

export interface Ellipse {
  center: Point;
  rx: number;
  ry: number;
}

/** Never quite flat. */
export function ellipseIn({ x, y, w, h }: Bounds): Ellipse {
  return { center: at(x + w / 2, y + h / 2), rx: Math.max(w / 2, 0.5), ry: Math.max(h / 2, 0.5) };
}

/** `lengthScale` is how much the arc will be enlarged afterwards. */
export function sampleEllipticalArc(
  { center, rx, ry }: Ellipse,
  from: number,
  sweep: number,
  lengthScale = 1,
): Path {
  const length = ((rx + ry) * Math.abs(sweep)) / 2;
  const count = Math.max(8, Math.ceil((length * lengthScale) / curveStep));
  return steps(count, (share) => around(center, from + sweep * share, rx, ry));
}

export function sampleEllipse(box: Bounds): Path {
  const { center, rx, ry } = ellipseIn(box);
  const segments = Math.max(24, Math.floor((Math.PI * (rx + ry)) / sampleStep));
  const pointAt = (share: number) => around(center, fullTurn * share, rx, ry);
  return [pointAt(0), ...steps(segments, pointAt)];
}

type Bezier = readonly [start: Point, first: Point, second: Point, end: Point];

export function bezierPoint([start, first, second, end]: Bezier, share: number): Point {
  const middle = between(first, second, share);
  return between(
    between(between(start, first, share), middle, share),
    between(middle, between(second, end, share), share),
    share,
  );
}

export function sampleBezier(curve: Bezier): Path {
  const count = Math.max(4, Math.ceil(distance(curve[0], curve[3]) / sampleStep));
  return steps(count, (share) => bezierPoint(curve, share));
}

/** The arc of a circle from one of its points to another that passes the angle `via`. */
export function sampleArcThrough(
  center: Point,
  radius: number,
  via: number,
  start: Point,
  end: Point,
  lengthScale: number,
): Path {
  const from = bearing(center, start);
  const clockwiseTo = (angle: number) => (((angle - from) % fullTurn) + fullTurn) % fullTurn;
  const clockwise = clockwiseTo(bearing(center, end));
  const sweep = clockwiseTo(via) < clockwise ? clockwise : clockwise - fullTurn;
  return sampleEllipticalArc({ center, rx: radius, ry: radius }, from, sweep, lengthScale);
}

/** Lays the frame onto the box, each axis by itself. */
export function mapStretch(box: Bounds, frame: Bounds, path: readonly Point[]): Path {
  return path.map(({ x, y }) =>
    at(box.x + ((x - frame.x) / frame.w) * box.w, box.y + ((y - frame.y) / frame.h) * box.h),
  );
}

/** Lays the frame into the middle of the box, as large as it fits with its own proportions. */
export function mapUniform(box: Bounds, frame: Bounds, path: readonly Point[]): Path {
  const scale = Math.min(box.w / frame.w, box.h / frame.h);
  const w = frame.w * scale;
  const h = frame.h * scale;
  return mapStretch({ x: box.x + (box.w - w) / 2, y: box.y + (box.h - h) / 2, w, h }, frame, path);
}
