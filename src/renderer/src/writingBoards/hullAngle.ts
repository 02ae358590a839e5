import { clamp } from "../../../shared/clamp.ts";
import type { Point } from "../document/document.ts";
import { radians } from "../document/rotatedBox.ts";
import { type MeasuredRect, polygonExtents } from "./hullGeometry.ts";

/** The angle of one contact, outline by outline. A rectangle is the same after half a turn. In radians. */
export interface AngleTrack {
  angle: number;
  /** Direction and length of the present run of outlines that turn. */
  turnSign: number;
  turnRun: number;
  /** How badly the last accepted match left the outline. */
  error?: number;
  /** Three stages of smoothing, the last of which is shown. */
  smooth: [number, number, number];
}

const smallTurn = radians(2);
const firstStep = radians(1.5);
const turningStep = radians(4);
/** A larger jump is another pose, not jitter. */
const jump = radians(45);

export function startAngle(angle: number): AngleTrack {
  return { angle, turnSign: 0, turnRun: 0, smooth: [angle, angle, angle] };
}

/** Brings a difference of angles to between minus and plus a quarter turn. */
function foldHalfTurn(delta: number): number {
  return delta - Math.PI * Math.ceil(delta / Math.PI - 0.5);
}

export function alignLongSide(angle: number, previous: number): number {
  return previous + foldHalfTurn(angle - previous);
}

export function stopTurning(track: AngleTrack): void {
  track.turnSign = 0;
  track.turnRun = 0;
}

/** Follows a measured angle in small steps, in larger ones once it keeps turning the same way. */
export function followAngle(track: AngleTrack, measured: number): void {
  const delta = foldHalfTurn(measured - track.angle);
  const sign = Math.abs(delta) > smallTurn ? Math.sign(delta) : 0;
  track.turnRun = sign === 0 ? 0 : sign === track.turnSign ? track.turnRun + 1 : 1;
  track.turnSign = sign;
  const step = track.turnRun >= 2 ? turningStep : firstStep;
  track.angle += clamp(delta, -step, step);
}

/** The angle to show, free of the outline's jitter. */
export function smoothShownAngle({ angle, smooth }: AngleTrack): number {
  const aligned = alignLongSide(angle, smooth[2]);
  if (Math.abs(aligned - smooth[2]) > jump) {
    smooth.fill(aligned);
    return aligned;
  }
  smooth[0] = (aligned + smooth[0]) / 2;
  smooth[1] = (smooth[0] + smooth[1]) / 2;
  smooth[2] = (smooth[1] + smooth[2]) / 2;
  return smooth[2];
}

/** The outline seen from its centre: how far it reaches both ways along one direction. */
interface Reach {
  x: number;
  y: number;
  ahead: number;
  behind: number;
}

const directions = Array.from({ length: 18 }, (_, index) => radians(0.5 + index * 10));

function reaches(hull: readonly Point[], center: Point): Reach[] {
  return directions.flatMap((direction) => {
    const x = Math.cos(direction);
    const y = Math.sin(direction);
    const extents = polygonExtents(hull, center, x, y);
    return extents ? { x, y, ...extents } : [];
  });
}

/** The mean squared distance between the outline and a rectangle around the same centre. */
function outlineGap(outline: readonly Reach[], width: number, height: number, angle: number): number {
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  let sum = 0;
  for (const { x, y, ahead, behind } of outline) {
    const along = Math.abs(x * cos + y * sin);
    const across = Math.abs(y * cos - x * sin);
    const radius = Math.min(width / 2 / along, height / 2 / across);
    sum += (ahead - radius) ** 2 + (behind - radius) ** 2;
  }
  return sum / (2 * outline.length);
}

/** The best angle within a window; on equal gaps the middle one, then the earlier one. */
function searchAngle(gap: (angle: number) => number, middle: number, steps: number, step: number) {
  let best = { angle: middle, error: gap(middle) };
  for (let index = -steps; index <= steps; index++) {
    const angle = middle + index * step;
    const error = gap(angle);
    if (error < best.error) best = { angle, error };
  }
  return best;
}

/** How much worse than the last one a match may be, in mm. */
const worseMm = 5;

/**
 * Turns the locked rectangle to where it covers the outline best. A match that is clearly worse while the outline
 * shrank, as when the eraser lifts on one side, keeps the angle that it started from.
 */
export function matchLockedAngle(
  track: AngleTrack,
  from: number,
  hull: readonly Point[],
  center: Point,
  size: { width: number; height: number },
  measured: MeasuredRect,
  mmPerDip: number,
): void {
  track.angle = from;
  const outline = reaches(hull, center);
  if (outline.length < directions.length / 2) return;
  const gap = (angle: number) => outlineGap(outline, size.width, size.height, angle);
  const coarse = searchAngle(gap, from, 30, radians(1));
  const { angle, error } = searchAngle(gap, coarse.angle, 10, radians(0.1));
  const worse = worseMm / (mmPerDip >= 0.02 && mmPerDip <= 5 ? mmPerDip : 0.3);
  const shrunk = measured.fill * measured.width * measured.height < size.width * size.height * 0.8;
  if (shrunk && track.error !== undefined && error > track.error + Math.min(worse ** 2, error / 2)) return;
  track.angle = angle;
  track.error = error;
}
