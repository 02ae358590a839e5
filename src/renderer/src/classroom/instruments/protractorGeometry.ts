import { clamp } from "../../../../shared/clamp.ts";
import type { Point } from "../../document/document.ts";
import { radians } from "../../document/rotatedBox.ts";
import { around, at, distance, plus, zero } from "../../document/vector.ts";
import { angleFrom, deltaAlong, dipPerCm, type Gesture, type Pose, poseAt, shortestDelta } from "./pose.ts";
import { countTo, type Numeral, type NumeralWidth, type Scale, type TickSizes, tickSize } from "./scale.ts";

/** It turns about the middle of its baseline. Its arms stand at whole degrees of the outer scale. */
export interface Protractor extends Pose {
  readonly radius: number;
  readonly ray1: number;
  readonly ray2: number;
}

const protRadiusDefault = 9 * dipPerCm;
const protRadiusMin = 7 * dipPerCm;
const protRadiusMax = 16 * dipPerCm;
const tickSizes: TickSizes = { cm: [12, 1.2], half: [9, 0.9], mm: [6, 0.55] };

/** A degree of the outer scale: 0 lies to the left, 90 straight up. */
export const protArc = (radius: number, degree: number): Point => around(zero, radians(degree), -radius);

export function placeProtractor(center: Point): Protractor {
  const vertex = plus(center, at(0, (protRadiusDefault - 18) / 2));
  return { ...poseAt(vertex), radius: protRadiusDefault, ray1: 0, ray2: 90 };
}

export const reading = ({ ray1, ray2 }: Protractor): number => Math.abs(ray2 - ray1);

export const enlarge: Gesture<Protractor> = (from, start) => (point) => ({
  radius: clamp(
    from.radius + deltaAlong(start, point, from.angle) / from.scale,
    protRadiusMin,
    protRadiusMax,
  ),
});

/** An arm turns as the pointer does: one that was held at an end leaves it only where the pointer crossed. */
export const swing =
  (ray: "ray1" | "ray2"): Gesture<Protractor> =>
  (from, start) => {
    // Near the vertex the least movement is a wide turn.
    const deadRadius = from.scale * Math.max(48, from.radius / 4);
    let turn = angleFrom(from, start);
    let accumulated = 0;
    return (point) => {
      const next = angleFrom(from, point);
      if (distance(from, point) >= deadRadius) accumulated += shortestDelta(turn, next);
      turn = next;
      return { [ray]: clamp(Math.round(from[ray] + accumulated), 0, 180) };
    };
  };

export const tens = countTo(18).map((ten) => 10 * ten);

export function protractorScale(radius: number, widthOf: NumeralWidth): Scale {
  function numeral(value: number, reach: number, degree: number): Numeral {
    const place = protArc(reach, degree);
    // The first and the last one stand on the baseline, which would cut them in half.
    return {
      value,
      place: degree % 180 === 0 ? at(place.x, -widthOf(value) / 2) : place,
      angle: degree - 90,
    };
  }
  return {
    ticks: countTo(180).map((degree) => {
      const [length, width] = tickSize(tickSizes, degree);
      return { from: protArc(radius - 3, degree), to: protArc(radius - 3 - length, degree), width };
    }),
    numerals: tens.flatMap((degree) => [
      numeral(degree, radius - 23, degree),
      numeral(180 - degree, radius - 51, degree),
    ]),
  };
}
