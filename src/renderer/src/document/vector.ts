import type { Point } from "./document.ts";

/* Points as vectors. Since y grows downward, angles grow clockwise on screen. */

export const zero: Point = { x: 0, y: 0 };

export const at = (x: number, y: number): Point => ({ x, y });
export const plus = (a: Point, b: Point): Point => at(a.x + b.x, a.y + b.y);
export const minus = (a: Point, b: Point): Point => at(a.x - b.x, a.y - b.y);
export const times = ({ x, y }: Point, factor: number): Point => at(x * factor, y * factor);
/** Gives the same record another place. */
export type Move = <P extends Point>(point: P) => P;

/** Away from the upper left corner. */
export const stretching =
  ({ x, y }: Point): Move =>
  (point) => ({ ...point, x: point.x * x, y: point.y * y });
export const dot = (a: Point, b: Point): number => a.x * b.x + a.y * b.y;
export const distance = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y);
export const squaredDistance = (a: Point, b: Point): number => (a.x - b.x) ** 2 + (a.y - b.y) ** 2;

/** The point so far from another in a direction of length 1. */
export const advance = (from: Point, way: Point, length: number): Point => plus(from, times(way, length));

/** The point that has come this share of the way. */
export const between = (from: Point, to: Point, share: number): Point =>
  advance(from, minus(to, from), share);

/** Of length 1, or 0 between two points on one spot. */
export const direction = (from: Point, to: Point): Point =>
  times(minus(to, from), 1 / (distance(from, to) || 1));

/** Which side of the line from a to b the point lies on, by its sign; 0 on the line. */
export const sideOfLine = (a: Point, b: Point, point: Point): number =>
  (b.x - a.x) * (point.y - a.y) - (b.y - a.y) * (point.x - a.x);

/** A quarter turn clockwise. */
export const across = ({ x, y }: Point): Point => at(-y, x);

/** The point of a circle or an upright ellipse at an angle in radians. */
export const around = (center: Point, angle: number, radiusX: number, radiusY = radiusX): Point =>
  at(center.x + radiusX * Math.cos(angle), center.y + radiusY * Math.sin(angle));

/** The angle in radians at which a point stands, seen from a centre. */
export const bearing = (center: Point, point: Point): number =>
  Math.atan2(point.y - center.y, point.x - center.x);
