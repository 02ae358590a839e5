import type { Point } from "../../document/document.ts";
import { distance } from "../../document/vector.ts";
import type { PenGuide } from "../input/pointerInput.ts";
import { along, edgeBand, type InstrumentEdge, inBand, placeOnEdge } from "./edge.ts";
import { inkToLocal, localToInk, type Pose } from "./pose.ts";

/** How far outside an instrument its edge catches a pen, in dip at any scale. */
const snapDistance = 18;
/** Edges whose distances differ by no more are equally near. */
const sameDistance = 0.5;

/** In the instrument's own frame. */
export interface Outline {
  /** Those that guide a pen. */
  edges: readonly InstrumentEdge[];
  contains(local: Point): boolean;
}

/** An instrument that pens run along. It is asked anew for every sample: another hand may be moving it. */
export interface Straightedge {
  pose(): Pose;
  outline(): Outline;
  z(): number;
  showLength(dip: number): void;
}

interface SnapCandidate {
  instrument: Straightedge;
  edgeIndex: number;
  dist: number;
  band: boolean;
}

interface SnapLock {
  instrument: Straightedge;
  edgeIndex: number;
  half: number;
  start: Point;
}

function edgesOf(instrument: Straightedge): InstrumentEdge[] {
  const onBoard = (local: Point) => localToInk(instrument.pose(), local);
  return instrument
    .outline()
    .edges.map(({ a, b, hint }) => ({ a: onBoard(a), b: onBoard(b), hint: onBoard(hint) }));
}

const covers = (instrument: Straightedge, point: Point) =>
  instrument.outline().contains(inkToLocal(instrument.pose(), point));

/** The nearest point of the edge, moved outward. */
const beside = (edge: InstrumentEdge, point: Point, outward: number) =>
  placeOnEdge(edge, along(edge, point), -outward);

function candidates(instrument: Straightedge, point: Point): SnapCandidate[] {
  const reach = covers(instrument, point) ? -1 : snapDistance;
  return edgesOf(instrument)
    .map((edge, edgeIndex) => ({
      instrument,
      edgeIndex,
      dist: distance(point, beside(edge, point, 0)),
      band: inBand(edge, point, edgeBand * instrument.pose().scale),
    }))
    .filter(({ band, dist }) => band || dist <= reach);
}

function better(next: SnapCandidate, previous: SnapCandidate): boolean {
  if (next.band !== previous.band) return next.band;
  if (Math.abs(next.dist - previous.dist) > sameDistance) return next.dist < previous.dist;
  return next.instrument.z() > previous.instrument.z();
}

/** Whether a stroke is guided is decided at its press; its ink then lies outside the edge and touches it. */
export function createSnapping(instruments: ReadonlySet<Straightedge>): PenGuide {
  const locks = new Map<number, SnapLock>();

  function findSnap(point: Point): SnapCandidate | undefined {
    let best: SnapCandidate | undefined;
    for (const next of [...instruments].flatMap((instrument) => candidates(instrument, point))) {
      if (!best || better(next, best)) best = next;
    }
    return best;
  }

  /** A lock ends with its instrument. */
  function lockOf(pointerId: number): SnapLock | undefined {
    const lock = locks.get(pointerId);
    return lock && instruments.has(lock.instrument) ? lock : undefined;
  }

  return {
    blocks: (point) =>
      [...instruments].some(
        (instrument) => covers(instrument, point) && candidates(instrument, point).length === 0,
      ),

    begin(pointerId, point, half) {
      const hit = findSnap(point);
      if (!hit) return;
      const { instrument, edgeIndex } = hit;
      const start = beside(edgesOf(instrument)[edgeIndex]!, point, half);
      locks.set(pointerId, { instrument, edgeIndex, half, start });
      instrument.showLength(0);
    },

    tracking: (pointerId) => lockOf(pointerId) !== undefined,

    follow(pointerId, sample) {
      const lock = lockOf(pointerId);
      if (!lock) return sample;
      const edge = edgesOf(lock.instrument)[lock.edgeIndex]!;
      const current = beside(edge, sample, lock.half);
      lock.instrument.showLength(Math.abs(along(edge, current) - along(edge, lock.start)));
      return { ...sample, ...current };
    },

    end(pointerId) {
      locks.delete(pointerId);
    },
  };
}
