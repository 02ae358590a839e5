import type { Point, RotatedBox } from "../document/document.ts";
import { radians, turnPoint } from "../document/rotatedBox.ts";
import {
  type AngleTrack,
  alignLongSide,
  followAngle,
  matchLockedAngle,
  smoothShownAngle,
  startAngle,
  stopTurning,
} from "./hullAngle.ts";
import { areaCentroid, convexHull, tryMinAreaRect } from "./hullGeometry.ts";
import { followSize, type SizeTrack, startSize } from "./hullSize.ts";
import type { SlotRect } from "./layout.ts";

/** What is known of one eraser contact from its outlines so far. Kept by the caller, read only here. */
export interface HullFitTrack {
  /** None before the first outline. */
  fitted?: { angle: AngleTrack; size: SizeTrack };
}

export interface HullFitOptions {
  /** The board's rectangle on the canvas, into which the outline was mapped. */
  content: SlotRect;
  /** Millimetres of the board for each dip of the canvas. */
  mmPerDip: number;
  /** Where the contact touches, if that is known. */
  anchor?: Point | undefined;
}

/** The erased rectangle is this much of the outline, which includes the felt that bulges out. */
const fittedShare = 0.8;
/** Below this ratio of its sides an outline says nothing about the angle. */
const clearRatio = 1.22;
/** A side this close to the board's edge, in mm, lies on it. */
const edgeMm = 8;
const edgeShare = 0.004;

/**
 * Fits a steady rectangle to the next outline of a contact, in canvas dip. None for an outline without an area,
 * which leaves the track as it was.
 */
export function tryFit(
  vertices: readonly Point[],
  track: HullFitTrack,
  options: HullFitOptions,
): RotatedBox | undefined {
  const hull = convexHull(vertices);
  const measured = tryMinAreaRect(hull);
  if (!measured) return undefined;
  const centroid = areaCentroid(vertices);
  const center = options.anchor ?? centroid;

  if (!track.fitted) {
    track.fitted = { angle: startAngle(measured.angle), size: startSize(measured) };
    return placeScaled(center, smoothShownAngle(track.fitted.angle), measured, options);
  }
  const { angle, size } = track.fitted;
  const clear = measured.width / measured.height >= clearRatio;
  const previous = angle.angle;
  if (!clear) stopTurning(angle);
  else if (size.state === "watching") followAngle(angle, measured.angle);
  else angle.angle = alignLongSide(measured.angle, previous);

  followSize(size, measured, clear);
  if (size.state === "watching") return placeScaled(center, smoothShownAngle(angle), measured, options);
  if (clear) {
    const from = size.state === "following" ? angle.angle : previous;
    matchLockedAngle(angle, from, hull, centroid, size, measured, options.mmPerDip);
  }
  return placeScaled(center, smoothShownAngle(angle), size, options);
}

type Axis = "x" | "y";

/** A border of the board: on which axis, on which side of it, and where. */
interface Border {
  axis: Axis;
  sign: -1 | 1;
  at: number;
  tolerance: number;
}

function bordersOf({ x, y, w, h }: SlotRect, mmPerDip: number): Border[] {
  const toleranceX = Math.max(edgeMm / mmPerDip, edgeShare * w);
  const toleranceY = Math.max(edgeMm / mmPerDip, edgeShare * h);
  return [
    { axis: "x", sign: -1, at: x, tolerance: toleranceX },
    { axis: "x", sign: 1, at: x + w, tolerance: toleranceX },
    { axis: "y", sign: -1, at: y, tolerance: toleranceY },
    { axis: "y", sign: 1, at: y + h, tolerance: toleranceY },
  ];
}

/** The four sides of a rectangle by their outward normals, each next to its opposite. */
function normalsOf(angle: number): Point[] {
  const x = Math.cos(angle);
  const y = Math.sin(angle);
  return [
    { x: -x, y: -y },
    { x, y },
    { x: y, y: -x },
    { x: -y, y: x },
  ];
}

/**
 * The scaled rectangle around its centre. A side of the full rectangle that lies at the board's edge ends exactly
 * on the edge, where the outline is cut off and ink would be left.
 */
function placeScaled(
  center: Point,
  angle: number,
  { width, height }: { width: number; height: number },
  { content, mmPerDip }: HullFitOptions,
): RotatedBox {
  const angleDegrees = angle / radians(1);
  /** Half sizes, by side. */
  const full = [width / 2, width / 2, height / 2, height / 2];
  const reach = full.map((half) => half * fittedShare);
  const normals = normalsOf(angle);
  const borders = bordersOf(content, mmPerDip);

  /** Where a side's outermost corner lies toward a border while the side itself passes through the centre. */
  function cornerAt(side: number, { axis, sign }: Border, sides: number[]): number {
    const neighbours = side < 2 ? [2, 3] : [0, 1];
    return (
      center[axis] + sign * Math.max(...neighbours.map((each) => sign * normals[each]![axis] * sides[each]!))
    );
  }

  // A stretched side moves the corners of its neighbours, so every side is placed twice.
  for (const side of [0, 1, 2, 3, 0, 1, 2, 3]) {
    const normal = normals[side]!;
    const facing = ({ axis, sign }: Border) => sign * normal[axis];
    const border = borders.reduce((best, each) => (facing(each) > facing(best) ? each : best));
    const slope = normal[border.axis];
    const corner = cornerAt(side, border, full) + slope * full[side]!;
    if (border.sign * (corner - border.at) < -border.tolerance) continue;
    const wanted = (border.at - cornerAt(side, border, reach)) / slope;
    if (wanted >= 0) reach[side] = Math.min(wanted, Math.max(content.w, content.h));
  }

  const [left, right, top, bottom] = reach as [number, number, number, number];
  const middle = { x: center.x + (right - left) / 2, y: center.y + (bottom - top) / 2 };
  const moved = turnPoint(middle, center, angleDegrees);
  return { centerX: moved.x, centerY: moved.y, width: left + right, height: top + bottom, angleDegrees };
}
