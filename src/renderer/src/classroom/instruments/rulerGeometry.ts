/*
 * Works out the straight ruler in its own frame, where the left end's middle is the origin and
 * lengths are in dip before magnification. The length in the state is the source of the rest: the
 * outline that guides pens and the scale are both derived from it, and both use the same upper
 * edge. Stretching only yields a new length.
 */
import { clamp } from "../../../../shared/clamp.ts";
import type { Point } from "../../document/document.ts";
import { at, minus, zero } from "../../document/vector.ts";
import type { InstrumentEdge } from "./edge.ts";
import { deltaAlong, dipPerCm, type Gesture, type Measuring, poseAt } from "./pose.ts";
import { countTo, edgeTick, numeralSize, type Scale, type TickSizes, tickSize } from "./scale.ts";
import type { Outline } from "./snapping.ts";

/** It turns about the middle of its left end. */
interface StraightRuler extends Measuring {
  readonly length: number;
}

export const bodyHeight = 96;
/** The depth of the scale; the handles lie below it. */
export const scaleBand = 0.4 * bodyHeight;
/** Between each end and the scale. */
const tickMargin = 10;
const tickSizes: TickSizes = {
  cm: [0.38 * scaleBand, 1.2],
  half: [0.26 * scaleBand, 0.9],
  mm: [0.16 * scaleBand, 0.55],
};

/**
 * The margins count at both ends, so a ruler for 20 cm is 20 dip longer than its scale.
 */
const lengthFor = (cm: number) => cm * dipPerCm + 2 * tickMargin;

export function placeStraight(center: Point): StraightRuler {
  const length = lengthFor(20);
  // The pose is that of the left end, so half the length is taken off to put the middle of the
  // ruler at the center.
  return { ...poseAt(minus(center, at(length / 2, 0))), length, unit: "cm", measureDip: null };
}

/**
 * The new length is reckoned from the one at the start of the drag, so a pointer that overshoots a
 * limit and returns finds the same lengths again. The way is divided by the scale because the
 * length is kept unmagnified.
 */
export const stretch: Gesture<StraightRuler> = (from, start) => (point) => ({
  length: clamp(
    from.length + deltaAlong(start, point, from.angle) / from.scale,
    lengthFor(10),
    lengthFor(40),
  ),
});

/**
 * Only the upper edge guides a pen. The hint is a point on the body's side of it, which tells
 * inside from outside.
 */
const snapEdge = (length: number): InstrumentEdge => ({
  a: at(0, -bodyHeight / 2),
  b: at(length, -bodyHeight / 2),
  hint: zero,
});

export const rulerOutline = ({ length }: StraightRuler): Outline => ({
  edges: [snapEdge(length)],
  contains: ({ x, y }) => x >= 0 && x <= length && Math.abs(y) <= bodyHeight / 2,
});

export function rulerScale(length: number): Scale {
  const edge = snapEdge(length);
  const room = length - 2 * tickMargin;
  const place = (mm: number) => tickMargin + (mm * dipPerCm) / 10;
  // A centimetre mark may lie up to 0.5 dip past the room, so that rounding does not cost the
  // scale its last number; the lesser marks get no such allowance.
  const marks = countTo(10 * Math.round(room / dipPerCm)).filter(
    (mm) => place(mm) <= tickMargin + room + (mm % 10 === 0 ? 0.5 : 0),
  );
  // The ticks begin 4 below the edge and the longest is 14.592, so they end at -29.408. The
  // numerals have their middle at -21.408 and their top 1 below the ticks.
  const numeralsAt = edge.a.y + 5 + tickSizes.cm[0] + numeralSize / 2;
  return {
    ticks: marks.map((mm) => edgeTick(edge, place(mm), tickSize(tickSizes, mm))),
    numerals: marks
      .filter((mm) => mm % 10 === 0)
      .map((mm) => ({ value: mm / 10, place: at(place(mm), numeralsAt), angle: 0 })),
  };
}
