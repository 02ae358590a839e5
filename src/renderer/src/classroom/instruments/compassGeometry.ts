import { clamp } from "../../../../shared/clamp.ts";
import type { Point, Stroke } from "../../document/document.ts";
import { radians } from "../../document/rotatedBox.ts";
import { across, advance, around, at, direction, minus } from "../../document/vector.ts";
import { type EvenPen, evenStroke } from "../../ink/evenInk.ts";
import {
  angleFrom,
  deltaAlong,
  dipPerCm,
  type Gesture,
  handleSize,
  normalize,
  type Pose,
  poseAt,
  shortestDelta,
} from "./pose.ts";

/** It turns about its needle, and its angle is the direction of the pencil. It is never magnified. */
export interface Compass extends Pose {
  readonly radius: number;
  /** The turn since a hand took hold of it, counted on past a full one. */
  readonly accumulated: number;
}

export const compassHingeRadius = 26;
const compassLeg = 10 * dipPerCm;
const compassHingeMin = 48;
const compassRadiusDefault = 8 * dipPerCm;
const compassRadiusMin = dipPerCm;
const compassRadiusMax = 2 * Math.sqrt(compassLeg ** 2 - compassHingeMin ** 2);
/** In degrees; less is a hand that only took hold. */
const leastArc = 2;

export const hingeOf = (radius: number): Point =>
  at(radius / 2, -Math.sqrt(compassLeg ** 2 - (radius / 2) ** 2));

export function placeCompass(center: Point): Compass {
  const radius = compassRadiusDefault;
  // What shows reaches from the close handle down to the label, and on the right to the radius handle.
  const top = hingeOf(radius).y - compassHingeRadius - 1.15 * handleSize;
  const middle = at((radius + 0.55 * handleSize) / 2, (top + 26) / 2);
  return { ...poseAt(minus(center, middle)), radius, accumulated: 0 };
}

export const spread: Gesture<Compass> = (from, start) => (point) => ({
  radius: clamp(from.radius + deltaAlong(start, point, from.angle), compassRadiusMin, compassRadiusMax),
});

export const sweep: Gesture<Compass> = (from, start) => {
  let lastAngle = angleFrom(from, start);
  let accumulated = 0;
  return (point) => {
    const next = angleFrom(from, point);
    accumulated += shortestDelta(lastAngle, next);
    lastAngle = next;
    return { angle: normalize(from.angle + accumulated), accumulated };
  };
};

/** The way that the pencil has come, at most once around, in steps of at most 4 dip and 2°. */
export function sampleArc(compass: Compass): Point[] {
  const { radius, angle, accumulated } = compass;
  if (accumulated === 0) return [];
  const turn = clamp(accumulated, -360, 360);
  const steps = Math.ceil(Math.abs(turn) * Math.max(radians(radius) / 4, 1 / 2));
  return Array.from({ length: steps + 1 }, (_, step) =>
    around(compass, radians(angle - accumulated + (turn * step) / steps), radius),
  );
}

/** The arc, and the dot that the needle leaves. */
export function arcStrokes(compass: Compass, pen: EvenPen): Stroke[] {
  if (Math.abs(compass.accumulated) < leastArc) return [];
  const dotPen = { ...pen, width: Math.max(4.5, 1.35 * pen.width) };
  return [evenStroke(sampleArc(compass), pen), evenStroke([compass], dotPen)];
}

/** The two points to the sides of a leg, so far back from its tip. */
function flanks(hinge: Point, tip: Point, back: number, half: number): Point[] {
  const way = direction(tip, hinge);
  const middle = advance(tip, way, back);
  return [advance(middle, across(way), half), advance(middle, across(way), -half)];
}

export const legQuad = (hinge: Point, tip: Point, thick: number): Point[] => [
  ...flanks(tip, hinge, 0.55 * thick, 0.48 * thick),
  ...flanks(hinge, tip, 0.55 * thick, 0.22 * thick),
];

export const tipTri = (hinge: Point, tip: Point, thick: number): Point[] => [
  tip,
  ...flanks(hinge, tip, 0.7 * thick, 0.22 * thick),
];

/** The rectangle of that thickness along a line. */
export const strip = (from: Point, to: Point, thickness: number): Point[] => [
  ...flanks(to, from, 0, thickness / 2),
  ...flanks(from, to, 0, thickness / 2),
];
