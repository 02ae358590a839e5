import { clamp } from "../../../shared/clamp.ts";
import type { Point, StrokePoint } from "../document/document.ts";
import { type Move, squaredDistance } from "../document/vector.ts";

/** Distance in dip that the points of one curve piece are aimed to lie apart. */
const minStepPx = 10;
const maxSteps = 48;
/** So many of the newest points narrow into the stroke's tip. */
const taperZone = 10;
/** The tip never reaches back into the first points, or short strokes would start as a thread. */
const anchoredPrefix = 3;
const newShare = 0.75;
const taperFloor = 0.05;
const taperTolerance = 0.005;
/** Squared distances in dip. */
const sameSpot = 1e-8;
const noChord = 1e-12;

/** Turns the raw samples of one live stroke into smooth points whose pressure narrows towards the tip. */
export interface PenSession {
  /** Starts the curve at a point that is already in the stroke. */
  seed(point: StrokePoint): void;
  /** Appends what the sample adds to the stroke; `flush` closes the curve at this sample. */
  pushRaw(raw: StrokePoint, flush: boolean, points: StrokePoint[]): void;
  /** Moves the stroke, which goes on from there. */
  carry(move: Move, points: StrokePoint[]): void;
  /** The stroke as it would be if the samples came now and it ended. */
  preview(base: readonly StrokePoint[], samples: readonly StrokePoint[]): StrokePoint[];
}

interface Curve {
  /** The last smoothed position. */
  smoothed: Point | undefined;
  /** The two newest corners; each is the control point of the piece that rounds it. */
  previous: StrokePoint | undefined;
  newest: StrokePoint | undefined;
  /** Where the next piece starts, once there was one. */
  pieceStart: StrokePoint | undefined;
  /** The true pressures of the points in the taper zone, oldest first. */
  taper: number[];
}

/** An even session, for highlighter and laser, keeps full pressure everywhere; a blunt one only has no tip. */
export function createPenSession(even = false, blunt = false): PenSession {
  return sessionOf(even, blunt, {
    smoothed: undefined,
    previous: undefined,
    newest: undefined,
    pieceStart: undefined,
    taper: [],
  });
}

function sessionOf(even: boolean, blunt: boolean, curve: Curve): PenSession {
  const produced: StrokePoint[] = [];

  function smooth(raw: StrokePoint): StrokePoint {
    const last = curve.smoothed;
    const x = last ? newShare * raw.x + (1 - newShare) * last.x : raw.x;
    const y = last ? newShare * raw.y + (1 - newShare) * last.y : raw.y;
    curve.smoothed = { x, y };
    return { x, y, pressure: unitPressure(raw.pressure) };
  }

  function pushCorner(point: StrokePoint): void {
    if (!Number.isFinite(point.x) || !Number.isFinite(point.y)) return;
    if (!curve.previous) {
      curve.previous = point;
      produced.push(point);
      return;
    }
    if (!curve.newest) {
      curve.newest = point;
      return;
    }
    const end = midpoint(curve.newest, point);
    sampleQuadratic(curve.pieceStart ?? curve.previous, curve.newest, end, produced);
    curve.pieceStart = produced.at(-1) ?? end;
    curve.previous = curve.newest;
    curve.newest = point;
  }

  function closeCurve(): void {
    const { newest, pieceStart } = curve;
    // Straight on: any bend here would crowd the taper and leave a step in the tip.
    if (newest && pieceStart) sampleQuadratic(pieceStart, midpoint(pieceStart, newest), newest, produced);
    else if (newest) produced.push(newest);
    curve.previous = undefined;
    curve.newest = undefined;
    curve.pieceStart = undefined;
  }

  function append(point: StrokePoint, points: StrokePoint[]): void {
    const last = points.at(-1);
    if (last && squaredDistance(last, point) < sameSpot) return;
    if (even || blunt) {
      points.push(even ? { ...point, pressure: 1 } : point);
      return;
    }
    const { taper } = curve;
    if (taper.length === taperZone) setPressure(points, points.length - taperZone, taper.shift()!);
    points.push(point);
    taper.push(point.pressure);
  }

  function narrowTip(points: StrokePoint[]): void {
    const first = points.length - curve.taper.length;
    curve.taper.forEach((pressure, offset) => {
      const fromTip = curve.taper.length - 1 - offset;
      setPressure(points, first + offset, taperPressure(fromTip, pressure));
    });
  }

  return {
    seed(point) {
      curve.smoothed = point;
      curve.previous = { x: point.x, y: point.y, pressure: unitPressure(point.pressure) };
      curve.newest = undefined;
      curve.pieceStart = undefined;
    },

    pushRaw(raw, flush, points) {
      const before = points.length;
      produced.length = 0;
      pushCorner(smooth(raw));
      if (flush) closeCurve();
      for (const point of produced) append(point, points);
      if (points.length > before) narrowTip(points);
      else if (before > 0) curve.smoothed = points[before - 1];
    },

    carry(move, points) {
      for (const [index, point] of points.entries()) points[index] = move(point);
      curve.smoothed &&= move(curve.smoothed);
      curve.previous &&= move(curve.previous);
      curve.newest &&= move(curve.newest);
      curve.pieceStart &&= move(curve.pieceStart);
    },

    preview(base, samples) {
      const points = [...base];
      const ahead = sessionOf(even, blunt, { ...curve, taper: [...curve.taper] });
      samples.forEach((sample, index) => {
        ahead.pushRaw(sample, index === samples.length - 1, points);
      });
      return points;
    },
  };
}

/** Appends points along the curve from `start`, which is not produced itself, to `end`. */
export function sampleQuadratic(
  start: StrokePoint,
  control: StrokePoint,
  end: StrokePoint,
  out: StrokePoint[],
): void {
  const chord = squaredDistance(start, end);
  if (chord < noChord) return;
  const steps = Math.min(maxSteps, Math.ceil(Math.sqrt(chord) / minStepPx));
  for (let step = 1; step <= steps; step++) {
    const t = step / steps;
    const fromStart = (1 - t) * (1 - t);
    const fromControl = 2 * (1 - t) * t;
    const fromEnd = t * t;
    const point: StrokePoint = {
      x: fromStart * start.x + fromControl * control.x + fromEnd * end.x,
      y: fromStart * start.y + fromControl * control.y + fromEnd * end.y,
      pressure: unitPressure(
        fromStart * start.pressure + fromControl * control.pressure + fromEnd * end.pressure,
      ),
    };
    const last = out.at(-1);
    if (!last || squaredDistance(last, point) >= sameSpot) out.push(point);
  }
}

function setPressure(points: StrokePoint[], index: number, pressure: number): void {
  const point = points[index];
  if (!point || index < anchoredPrefix || Math.abs(point.pressure - pressure) <= taperTolerance) return;
  points[index] = { x: point.x, y: point.y, pressure };
}

function taperPressure(offsetFromTip: number, pressure: number): number {
  return Math.max(taperFloor, (pressure * (offsetFromTip + 1)) / (taperZone + 1));
}

function unitPressure(pressure: number): number {
  return Number.isFinite(pressure) ? clamp(pressure, 0, 1) : 0.5;
}

function midpoint(a: StrokePoint, b: StrokePoint): StrokePoint {
  return { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2, pressure: (a.pressure + b.pressure) / 2 };
}
