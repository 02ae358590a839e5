import { clamp } from "../../../../shared/clamp.ts";
import type { Point } from "../../document/document.ts";
import { at, direction, distance, dot, minus, plus, zero } from "../../document/vector.ts";
import { depthOf, type InstrumentEdge, placeOnEdge } from "./edge.ts";
import { angleFrom, dipPerCm, type Gesture, inkToLocal, type Measuring, poseAt } from "./pose.ts";
import {
  countTo,
  edgeTick,
  type NumeralWidth,
  type Scale,
  type TickSize,
  type TickSizes,
  tickSize,
} from "./scale.ts";
import type { Outline } from "./snapping.ts";

export type SquareKind = "square45" | "square30";

export interface SquareSize {
  readonly kind: SquareKind;
  /** The length in cm of the scale along the horizontal leg. */
  readonly horiz: number;
}

/** It turns about its right angle, from which one leg runs to the right and one up. */
interface SetSquare extends Measuring, SquareSize {}

export const scaleBandDepth = 37.808;
export const legDefault = 10;
const legMax = 20;
const legMin: Record<SquareKind, number> = { square45: 6, square30: 8 };
/** The vertical leg by the horizontal one. */
export const legRatio: Record<SquareKind, number> = { square45: 1, square30: 1 / Math.sqrt(3) };

const tickSizes: TickSizes = { cm: [14, 1.2], half: [10, 0.9], mm: [6, 0.55] };
const zeroTick: TickSize = [12, 1];
const numeralInset = 26;

interface Legs {
  w: number;
  h: number;
  /** What the scales leave free in the acute corners, at the end of the horizontal and of the vertical leg. */
  clearB: number;
  clearC: number;
}

/** The triangle around the scales. The clearances depend on its angles and these on them, hence the rounds. */
export function squareLegs({ kind, horiz }: SquareSize): Legs {
  const legsWith = (clearB: number, clearC: number): Legs => ({
    w: scaleBandDepth + horiz * dipPerCm + clearB,
    h: scaleBandDepth + horiz * legRatio[kind] * dipPerCm + clearC,
    clearB,
    clearC,
  });
  const cornerClearance = (angle: number) => scaleBandDepth / Math.tan(angle / 2);
  let legs = legsWith(0, 0);
  for (let round = 0; round < 6; round++) {
    const { w, h } = legs;
    legs = legsWith(cornerClearance(Math.atan2(h, w)), cornerClearance(Math.atan2(w, h)));
  }
  return legs;
}

export function placeSquare(kind: SquareKind, center: Point): SetSquare {
  const size = { kind, horiz: legDefault };
  const { w, h } = squareLegs(size);
  return { ...poseAt(plus(center, at(-w / 2, h / 2))), ...size, unit: "cm", measureDip: null };
}

/** The middle of the long side follows the pointer along the line from the right angle. */
export const resize: Gesture<SetSquare> = (from, start) => (point) => {
  const middlePerCm = at(dipPerCm / 2, (-dipPerCm * legRatio[from.kind]) / 2);
  const gone = dot(minus(inkToLocal(from, point), inkToLocal(from, start)), direction(zero, middlePerCm));
  return { horiz: clamp(from.horiz + gone / distance(zero, middlePerCm), legMin[from.kind], legMax) };
};

/** The right angle, the end of the horizontal leg and the top, of the triangle that lies so deep inside. */
export function insetCorners({ w, h }: Legs, depth: number): [Point, Point, Point] {
  const cutOff = (angle: number) => depth / Math.tan(angle / 2);
  return [
    at(depth, -depth),
    at(w - cutOff(Math.atan2(h, w)), -depth),
    at(depth, cutOff(Math.atan2(w, h)) - h),
  ];
}

/** The horizontal leg, the vertical leg and the long side. */
function sqEdgeList({ w, h }: Legs): [InstrumentEdge, InstrumentEdge, InstrumentEdge] {
  const [end, top] = [at(w, 0), at(0, -h)];
  return [
    { a: zero, b: end, hint: top },
    { a: zero, b: top, hint: end },
    { a: top, b: end, hint: zero },
  ];
}

export function squareOutline(square: SquareSize): Outline {
  const edges = sqEdgeList(squareLegs(square));
  return { edges, contains: (point) => edges.every((edge) => depthOf(edge, point) >= 0) };
}

/** Where along an edge its scale begins, and how many cm it runs. */
interface ScaleSpan {
  edge: InstrumentEdge;
  start: number;
  cm: number;
}

export function scaleSpans(size: SquareSize): ScaleSpan[] {
  const legs = squareLegs(size);
  const [horizontal, vertical, long] = sqEdgeList(legs);
  return [
    { edge: horizontal, start: scaleBandDepth, cm: size.horiz },
    { edge: vertical, start: scaleBandDepth, cm: size.horiz * legRatio[size.kind] },
    { edge: long, start: legs.clearC, cm: (distance(long.a, long.b) - legs.clearB - legs.clearC) / dipPerCm },
  ];
}

/** A numeral that would reach past the end of the scale is left out with its tick. */
export function edgeScale({ edge, start, cm }: ScaleSpan, widthOf: NumeralWidth): Scale {
  const place = (mm: number) => start + (mm * dipPerCm) / 10;
  const numbered = countTo(cm).filter((value) => widthOf(value) / 2 <= (cm - value) * dipPerCm);
  const marks = [
    ...countTo(cm * 10 - 1).filter((mm) => mm % 10 !== 0),
    ...numbered.map((value) => 10 * value),
  ];
  return {
    ticks: marks.map((mm) => edgeTick(edge, place(mm), mm === 0 ? zeroTick : tickSize(tickSizes, mm))),
    numerals: numbered.map((value) => ({
      value,
      place: placeOnEdge(edge, place(10 * value), numeralInset),
      angle: angleFrom(edge.a, edge.b),
    })),
  };
}
