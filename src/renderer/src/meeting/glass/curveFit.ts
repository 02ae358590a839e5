import { clamp } from "../../../../shared/clamp.ts";
import type { Point } from "../../document/document.ts";
import { advance, direction, distance, dot, minus, squaredDistance } from "../../document/vector.ts";

/** A chain of cubic Bezier curves through digitised points, after Philip J. Schneider (Graphics Gems). */

type Cubic = readonly [Point, Point, Point, Point];

/** How far a curve may pass from a point, and swing out of the points' box. */
const tolerance = 2;
/** A first try that misses by this much is split without any mending. */
const hopelessSquared = 16;
const mendingPasses = 4;
const maxDepth = 32;
const samplePx = 2;
const maxSteps = 2048;
const sameSampleSquared = 0.01;

/** The way walked up to each point. */
export function runningLengths(points: readonly Point[]): number[] {
  let length = 0;
  return points.map((point, index) => (length += distance(points[index - 1] ?? point, point)));
}

function valueAt(a: number, b: number, c: number, d: number, t: number): number {
  const s = 1 - t;
  return s * s * s * a + 3 * s * t * (s * b + t * c) + t * t * t * d;
}

const pointAt = ([a, b, c, d]: Cubic, t: number): Point => ({
  x: valueAt(a.x, b.x, c.x, d.x, t),
  y: valueAt(a.y, b.y, c.y, d.y, t),
});

/** The tangents point from each end into the curve. */
function withHandles(from: Point, to: Point, left: Point, right: Point, lengths?: [number, number]): Cubic {
  const third = distance(from, to) / 3;
  const [first, second] = lengths ?? [third, third];
  return [from, advance(from, left, first), advance(to, right, second), to];
}

const straight = (from: Point, to: Point) => withHandles(from, to, direction(from, to), direction(to, from));

/** The handle lengths along the given tangents that miss the points least. */
function leastSquares(points: readonly Point[], at: readonly number[], left: Point, right: Point): Cubic {
  const [from, to] = [points[0]!, points.at(-1)!];
  const bare: Cubic = [from, from, to, to];
  let [c00, c01, c11, x0, x1] = [0, 0, 0, 0, 0];
  at.forEach((t, index) => {
    const b1 = 3 * t * (1 - t) ** 2;
    const b2 = 3 * t * t * (1 - t);
    const rest = minus(points[index]!, pointAt(bare, t));
    c00 += b1 * b1 * dot(left, left);
    c01 += b1 * b2 * dot(left, right);
    c11 += b2 * b2 * dot(right, right);
    x0 += b1 * dot(left, rest);
    x1 += b2 * dot(right, rest);
  });
  const determinant = c00 * c11 - c01 * c01;
  const lengths: [number, number] =
    determinant === 0 ? [0, 0] : [(x0 * c11 - x1 * c01) / determinant, (c00 * x1 - c01 * x0) / determinant];
  return withHandles(
    from,
    to,
    left,
    right,
    Math.min(...lengths) < 1e-6 * distance(from, to) ? undefined : lengths,
  );
}

/** One Newton step toward the parameter at which the curve comes nearest to the point. */
function nearer(cubic: Cubic, point: Point, t: number): number {
  const [a, b, c, d] = cubic;
  const s = 1 - t;
  const miss = minus(pointAt(cubic, t), point);
  let [above, below] = [0, 0];
  for (const axis of ["x", "y"] as const) {
    const [p, q, r] = [b[axis] - a[axis], c[axis] - b[axis], d[axis] - c[axis]];
    const speed = 3 * (s * s * p + 2 * s * t * q + t * t * r);
    above += miss[axis] * speed;
    below += speed * speed + miss[axis] * 6 * (s * (q - p) + t * (r - q));
  }
  const next = t - above / below;
  return Number.isFinite(next) ? clamp(next, 0, 1) : t;
}

function worstMiss(points: readonly Point[], cubic: Cubic, at: readonly number[]) {
  let [squared, index] = [0, points.length >> 1];
  for (let each = 1; each < points.length - 1; each++) {
    const miss = squaredDistance(pointAt(cubic, at[each]!), points[each]!);
    if (miss >= squared) [squared, index] = [miss, each];
  }
  return { squared, index };
}

function axisStaysInRange([p0, p1, p2, p3]: Cubic, axis: "x" | "y", low: number, high: number): boolean {
  const [v0, v1, v2, v3] = [p0[axis], p1[axis], p2[axis], p3[axis]];
  const inRange = (value: number) => value >= low && value <= high;
  if (inRange(v1) && inRange(v2)) return true;
  if (!Number.isFinite(v1 + v2)) return false;
  // The curve's extremes lie where its derivative a t² + b t + c is 0.
  const [a, b, c] = [v3 - v0 + 3 * (v1 - v2), 2 * (v0 - 2 * v1 + v2), v1 - v0];
  const q = -(b + (b < 0 ? -1 : 1) * Math.sqrt(b * b - 4 * a * c)) / 2;
  const roots = a === 0 ? [-c / b] : [q / a, c / q];
  return roots.every((t) => !(t > 0 && t < 1) || inRange(valueAt(v0, v1, v2, v3, t)));
}

function staysNear(cubic: Cubic, points: readonly Point[]): boolean {
  return (["x", "y"] as const).every((axis) => {
    let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
    for (const point of points) {
      low = Math.min(low, point[axis]);
      high = Math.max(high, point[axis]);
    }
    return axisStaysInRange(cubic, axis, low - tolerance, high + tolerance);
  });
}

/** The best single curve through three points or more, with the point that it misses most. */
function tryOne(points: readonly Point[], left: Point, right: Point) {
  const lengths = runningLengths(points);
  const total = lengths.at(-1)!;
  let at = total < 1e-12 ? lengths : lengths.map((length) => length / total);
  let cubic = leastSquares(points, at, left, right);
  let miss = worstMiss(points, cubic, at);
  const passes = miss.squared < hopelessSquared ? mendingPasses : 0;
  for (let pass = 0; pass < passes && miss.squared >= tolerance ** 2; pass++) {
    at = at.map((t, index) => nearer(cubic, points[index]!, t));
    cubic = leastSquares(points, at, left, right);
    miss = worstMiss(points, cubic, at);
  }
  return { cubic, fits: miss.squared < tolerance ** 2, worst: miss.index };
}

/** With `boundPath` no curve swings out of the box of its points, as one may that fits each of them well. */
export function fitCubics(all: readonly Point[], boundPath: boolean): Cubic[] {
  const cubics: Cubic[] = [];
  const allowed = (cubic: Cubic, points: readonly Point[]) => !boundPath || staysNear(cubic, points);

  function fitPiece(points: readonly Point[], left: Point, right: Point, depth: number): void {
    if (depth > maxDepth && boundPath) {
      for (let index = 1; index < points.length; index++)
        cubics.push(straight(points[index - 1]!, points[index]!));
    } else if (depth > maxDepth || points.length === 2) {
      const cubic = withHandles(points[0]!, points.at(-1)!, left, right);
      cubics.push(allowed(cubic, points) ? cubic : straight(cubic[0], cubic[3]));
    } else {
      const { cubic, fits, worst } = tryOne(points, left, right);
      if (fits && allowed(cubic, points)) {
        cubics.push(cubic);
        return;
      }
      const split = fits ? (points.length - 1) >> 1 : worst;
      const [before, after] = [points[split - 1]!, points[split + 1]!];
      fitPiece(points.slice(0, split + 1), left, direction(after, before), depth + 1);
      fitPiece(points.slice(split), direction(before, after), right, depth + 1);
    }
  }

  if (all.length >= 2) fitPiece(all, direction(all[0]!, all[1]!), direction(all.at(-1)!, all.at(-2)!), 0);
  return cubics;
}

/** Points along the chain, about 2 apart. */
export function sampleCubics(cubics: readonly Cubic[]): Point[] {
  const points: Point[] = [];
  for (const cubic of cubics) {
    const length = runningLengths(cubic).at(-1)!;
    const steps = Number.isFinite(length) ? clamp(Math.ceil(length / samplePx), 1, maxSteps) : 1;
    for (let step = points.length === 0 ? 0 : 1; step <= steps; step++) {
      const point = pointAt(cubic, step / steps);
      const last = points.at(-1);
      if (!last || !(squaredDistance(last, point) < sameSampleSquared)) points.push(point);
    }
  }
  return points;
}
