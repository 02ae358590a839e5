import type { Point } from "../document/document.ts";
import { distance, sideOfLine } from "../document/vector.ts";

/** Vertices closer than this in both directions are one. */
const sameVertex = 0.5;
const shortestEdge = 1e-6;
const leastSide = 1;

/** The size and direction of the smallest rectangle around an outline. */
export interface MeasuredRect {
  /** Of the long side, in radians. */
  angle: number;
  /** The long side. */
  width: number;
  /** The short side. */
  height: number;
  /** How much of the rectangle the outline fills, 0 to 1. */
  fill: number;
}

/** One side of the hull, without the last point, where the other side begins. */
function chain(points: readonly Point[]): Point[] {
  const side: Point[] = [];
  for (const point of points) {
    while (side.length >= 2 && sideOfLine(side.at(-2)!, side.at(-1)!, point) <= 0) side.pop();
    side.push(point);
  }
  return side.slice(0, -1);
}

export function convexHull(points: readonly Point[]): Point[] {
  const distinct: Point[] = [];
  for (const point of points) {
    const known = ({ x, y }: Point) =>
      Math.abs(x - point.x) < sameVertex && Math.abs(y - point.y) < sameVertex;
    if (!distinct.some(known)) distinct.push(point);
  }
  distinct.sort((a, b) => a.x - b.x || a.y - b.y);
  if (distinct.length < 3) return distinct;
  return [...chain(distinct), ...chain(distinct.toReversed())];
}

/** The edges of a closed polygon. */
function edges(polygon: readonly Point[]): [from: Point, to: Point][] {
  return polygon.map((from, index) => [from, polygon[(index + 1) % polygon.length]!]);
}

function polygonArea(polygon: readonly Point[]): number {
  let doubled = 0;
  for (const [from, to] of edges(polygon)) {
    doubled += from.x * to.y - to.x * from.y;
  }
  return Math.abs(doubled) / 2;
}

/** The centre of the area inside an outline; of its vertices where it has none. */
export function areaCentroid(outline: readonly Point[]): Point {
  let doubled = 0;
  let x = 0;
  let y = 0;
  for (const [from, to] of edges(outline)) {
    const part = from.x * to.y - to.x * from.y;
    doubled += part;
    x += (from.x + to.x) * part;
    y += (from.y + to.y) * part;
  }
  if (Math.abs(doubled) >= 1e-6) return { x: x / (3 * doubled), y: y / (3 * doubled) };
  const mean = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
  return { x: mean(outline.map((point) => point.x)), y: mean(outline.map((point) => point.y)) };
}

/** The box of the points along a direction and across it. */
function boxAlong(points: readonly Point[], cos: number, sin: number) {
  const box = {
    left: Number.POSITIVE_INFINITY,
    right: Number.NEGATIVE_INFINITY,
    top: Number.POSITIVE_INFINITY,
    bottom: Number.NEGATIVE_INFINITY,
  };
  for (const { x, y } of points) {
    const along = x * cos + y * sin;
    const across = y * cos - x * sin;
    if (along < box.left) box.left = along;
    if (along > box.right) box.right = along;
    if (across < box.top) box.top = across;
    if (across > box.bottom) box.bottom = across;
  }
  return box;
}

/** One side of the smallest rectangle lies on an edge of the hull. */
export function tryMinAreaRect(hull: readonly Point[]): MeasuredRect | undefined {
  if (hull.length < 3) return undefined;
  let best: Omit<MeasuredRect, "fill"> | undefined;
  for (const [from, to] of edges(hull)) {
    const length = distance(to, from);
    if (length < shortestEdge) continue;
    const cos = (to.x - from.x) / length;
    const sin = (to.y - from.y) / length;
    const { left, right, top, bottom } = boxAlong(hull, cos, sin);
    const width = right - left;
    const height = bottom - top;
    if (best && width * height >= best.width * best.height) continue;
    best = { angle: Math.atan2(sin, cos), width, height };
  }
  if (!best || best.width < leastSide || best.height < leastSide) return undefined;
  const fill = polygonArea(hull) / (best.width * best.height);
  if (best.width >= best.height) return { ...best, fill };
  return { ...best, angle: best.angle + Math.PI / 2, width: best.height, height: best.width, fill };
}

/** How far the hull reaches from a point, one way and the other along a direction; none when it does not surround it. */
export function polygonExtents(
  hull: readonly Point[],
  center: Point,
  dx: number,
  dy: number,
): { ahead: number; behind: number } | undefined {
  let ahead = 0;
  let behind = 0;
  for (const [from, to] of edges(hull)) {
    const edgeX = to.x - from.x;
    const edgeY = to.y - from.y;
    const slant = dx * edgeY - dy * edgeX;
    if (Math.abs(slant) < 1e-8) continue;
    const offsetX = from.x - center.x;
    const offsetY = from.y - center.y;
    const onEdge = (offsetX * dy - offsetY * dx) / slant;
    if (onEdge < -1e-6 || onEdge > 1 + 1e-6) continue;
    const distance = (offsetX * edgeY - offsetY * edgeX) / slant;
    if (distance > 0) ahead = Math.max(ahead, distance);
    else behind = Math.max(behind, -distance);
  }
  return ahead > 1e-4 && behind > 1e-4 ? { ahead, behind } : undefined;
}
