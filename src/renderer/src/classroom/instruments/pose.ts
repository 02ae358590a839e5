import type { Point } from "../../document/document.ts";
import { radians, turnPoint } from "../../document/rotatedBox.ts";
import { around, bearing, distance, dot, minus, plus, times, zero } from "../../document/vector.ts";

/*
 * An instrument is designed at scale 1 in a frame of its own, whose origin is the point it turns about. Lengths are in
 * dip, angles in degrees, clockwise on screen.
 */

export const dipPerCm = 37.7952755906;
export const handleSize = 30;
export const handleGap = 8;
const zoomScale = 1.5;

/** Where that frame lies on the board. */
export interface Pose extends Point {
  readonly angle: number;
  readonly scale: number;
}

export const poseAt = ({ x, y }: Point): Pose => ({ x, y, angle: 0, scale: 1 });

export const localToInk = (pose: Pose, local: Point): Point =>
  plus(pose, turnPoint(times(local, pose.scale), zero, pose.angle));

export const inkToLocal = (pose: Pose, point: Point): Point =>
  times(turnPoint(minus(point, pose), zero, -pose.angle), 1 / pose.scale);

/** Into (−180, 180]. */
export function normalize(angle: number): number {
  const folded = angle - 360 * Math.ceil((angle - 180) / 360);
  return Math.abs(folded) < 1e-9 ? 0 : folded;
}

export const shortestDelta = (from: number, to: number): number => normalize(to - from);

export const angleFrom = (center: Point, point: Point): number => (bearing(center, point) * 180) / Math.PI;

/** People count angles anticlockwise. */
export const shownAngle = (angle: number): string => `${Math.round(-normalize(angle))}°`;

export const formatUnits = (value: number): string => String(Math.round(value * 10) / 10);

/** How far the pointer has come in the direction of an angle. */
export const deltaAlong = (start: Point, current: Point, angle: number): number =>
  dot(minus(current, start), around(zero, radians(angle), 1));

export const otherScale = ({ scale }: Pose): number => (scale < zoomScale ? zoomScale : 1);

/** A drag of an instrument as it was at the press; it tells what each later place of the pointer changes. */
export type Gesture<State, Change = Partial<State>> = (from: State, start: Point) => (point: Point) => Change;

export const move: Gesture<Pose, Point> = (from, start) => (point) => plus(from, minus(point, start));

/** In whole degrees. On the pivot the pointer has no direction, and nothing turns. */
export const rotate: Gesture<Pose, { angle?: number }> = (from, start) => (point) => {
  if (distance(from, start) <= 1 || distance(from, point) <= 1) return {};
  return { angle: normalize(Math.round(from.angle + angleFrom(from, point) - angleFrom(from, start))) };
};

type Unit = "cm" | "mm";

/** An instrument that pens run along. */
export interface Measuring extends Pose {
  readonly unit: Unit;
  /** The length drawn along it, in dip of the board. */
  readonly measureDip: number | null;
}

/** In the centimetres of its own scale, which grow when it is magnified. */
export function shownLength({ measureDip, unit, scale }: Measuring): string {
  if (measureDip === null) return "";
  const cm = measureDip / (dipPerCm * scale);
  return `${formatUnits(unit === "cm" ? cm : cm * 10)} ${unit}`;
}
