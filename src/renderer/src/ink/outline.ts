import { clamp } from "../../../shared/clamp.ts";
import type { Point, Stroke, StrokePoint } from "../document/document.ts";
import type { InkWidth } from "./width.ts";

/** A round nib on its way; a stroke is the area that it covers. No two neighbours share a place. */
export interface Nib extends Point {
  readonly radius: number;
}

/** What a canvas path takes. */
export interface OutlinePath {
  moveTo(x: number, y: number): void;
  lineTo(x: number, y: number): void;
  closePath(): void;
}

/** How far the polygon may stay off the true curve, in dip. */
const tolerance = 0.05;
/** The longest step around a nib, in radians, so that thin ink of a zoomed board is round as well. */
const longestStep = 0.45;
/** The shortest, so that an absurd width costs no more than a large one. */
const shortestStep = 0.02;
/** The way turns a corner where its direction changes by more than this, as a hexagon's does. */
const cornerCosine = Math.cos((55 * Math.PI) / 180);
/** Longer legs are straight lines that somebody meant: the sides of a shape, a line along a ruler. */
const longestBend = 24;
/** Points closer than this lie on one spot. */
const sameSpot = 1e-3;
const fullTurn = 2 * Math.PI;

/** The way from one nib to the next; x and y are its unit vector. */
interface Leg extends Point {
  readonly length: number;
  /** Half the angle between its two edges as they leave a nib's centre. */
  readonly spread: number;
  /** Where its edges touch a nib of radius 1. */
  readonly left: Point;
  readonly right: Point;
}

/** x and y in turn. */
type Vertices = number[];

export function nibAt(stroke: Stroke, point: StrokePoint, widthAt: InkWidth): Nib {
  return { x: point.x, y: point.y, radius: widthAt(stroke, point) / 2 };
}

/** The nib at each point of a stroke; of points on one spot the widest counts. */
export function nibsAlong(stroke: Stroke, widthAt: InkWidth): Nib[] {
  const nibs: Nib[] = [];
  let last: Nib | undefined;
  for (const point of stroke.points) {
    const nib = nibAt(stroke, point, widthAt);
    if (last && Math.abs(nib.x - last.x) + Math.abs(nib.y - last.y) < sameSpot) {
      if (nib.radius <= last.radius) continue;
      nibs.pop();
    }
    nibs.push(nib);
    last = nib;
  }
  return nibs;
}

function legBetween(from: Nib, to: Nib): Leg {
  const length = Math.sqrt((to.x - from.x) ** 2 + (to.y - from.y) ** 2);
  const x = (to.x - from.x) / length;
  const y = (to.y - from.y) / length;
  // Where one nib covers the other, both edges lie on the line through them.
  const along = clamp((from.radius - to.radius) / length, -1, 1);
  const across = Math.sqrt(1 - along * along);
  return {
    x,
    y,
    length,
    spread: Math.acos(along),
    left: { x: x * along - y * across, y: y * along + x * across },
    right: { x: x * along + y * across, y: y * along - x * across },
  };
}

/** The direction in which the way runs through a nib; none where it turns a corner. */
function directionAt(before: Leg | undefined, after: Leg | undefined): Point | undefined {
  if (!before || !after) return before ?? after;
  if (before.x * after.x + before.y * after.y < cornerCosine) return undefined;
  const x = before.x * before.length + after.x * after.length;
  const y = before.y * before.length + after.y * after.length;
  const length = Math.sqrt(x * x + y * y);
  return { x: x / length, y: y / length };
}

/** Adds nibs along the curve that leaves one nib and reaches the next in the given directions. */
function addBend(way: Nib[], from: Nib, to: Nib, leg: Leg, start: Point, end: Point): void {
  const bulge = Math.max(
    Math.abs(leg.x * start.y - leg.y * start.x),
    Math.abs(leg.x * end.y - leg.y * end.x),
  );
  const steps = Math.ceil(Math.sqrt((leg.length * bulge) / (4 * tolerance)));
  const reach = leg.length / 3;
  for (let step = 1; step < steps; step++) {
    const t = step / steps;
    const s = 1 - t;
    const nearStart = 3 * s * s * t;
    const nearEnd = 3 * s * t * t;
    const fromShare = s * s * s + nearStart;
    const toShare = t * t * t + nearEnd;
    way.push({
      x: fromShare * from.x + toShare * to.x + reach * (nearStart * start.x - nearEnd * end.x),
      y: fromShare * from.y + toShare * to.y + reach * (nearStart * start.y - nearEnd * end.y),
      radius: s * from.radius + t * to.radius,
    });
  }
}

/** Fast ink has its points far apart; this is the way from `first` to `last` that runs smoothly through them. */
function smoothWay(nibs: readonly Nib[], first: number, last: number): Nib[] {
  const start = Math.max(0, first - 1);
  const guides = nibs.slice(start, last + 2);
  const legs = guides.slice(1).map((nib, index) => legBetween(guides[index]!, nib));
  const directions = guides.map((_, index) => directionAt(legs[index - 1], legs[index]));
  const way: Nib[] = [];
  for (let index = first - start; index < last - start; index++) {
    const from = guides[index]!;
    const leg = legs[index]!;
    const leaving = directions[index];
    const reaching = directions[index + 1];
    way.push(from);
    if (leaving && reaching && leg.length <= longestBend) {
      addBend(way, from, guides[index + 1]!, leg, leaving, reaching);
    }
  }
  way.push(nibs[last]!);
  return way;
}

function longestArc(radius: number): number {
  return clamp(Math.sqrt((8 * tolerance) / radius), shortestStep, longestStep);
}

/** The offset is in radii. */
function addVertex(vertices: Vertices, { x, y, radius }: Nib, offsetX: number, offsetY: number): void {
  vertices.push(x + radius * offsetX, y + radius * offsetY);
}

function addArc(vertices: Vertices, nib: Nib, from: Point, sweep: number): void {
  const start = Math.atan2(from.y, from.x);
  const steps = Math.max(1, Math.ceil(Math.abs(sweep) / longestArc(nib.radius)));
  for (let step = 0; step <= steps; step++) {
    const angle = start + (sweep * step) / steps;
    addVertex(vertices, nib, Math.cos(angle), Math.sin(angle));
  }
}

/** Where the edges of two legs overlap, the polygon runs through the nib's middle, which leaves no hole. */
function addOverlap(vertices: Vertices, nib: Nib, from: Point, to: Point): void {
  addVertex(vertices, nib, from.x, from.y);
  addVertex(vertices, nib, 0, 0);
  addVertex(vertices, nib, to.x, to.y);
}

function gapBetween(one: Point, other: Point): number {
  return Math.abs(one.x - other.x) + Math.abs(one.y - other.y);
}

function addJoint(left: Vertices, right: Vertices, nib: Nib, before: Leg, after: Leg): void {
  const gap = Math.max(gapBetween(before.left, after.left), gapBetween(before.right, after.right));
  // A gentle turn needs one vertex on each side, as long as the inner edge does not run backwards.
  if (gap < longestArc(nib.radius) && nib.radius * gap < Math.min(before.length, after.length)) {
    addVertex(left, nib, (before.left.x + after.left.x) / 2, (before.left.y + after.left.y) / 2);
    addVertex(right, nib, (before.right.x + after.right.x) / 2, (before.right.y + after.right.y) / 2);
    return;
  }
  const turn = Math.atan2(before.x * after.y - before.y * after.x, before.x * after.x + before.y * after.y);
  const leftSweep = turn + after.spread - before.spread;
  const rightSweep = turn + before.spread - after.spread;
  if (leftSweep < 0) addArc(left, nib, before.left, leftSweep);
  else addOverlap(left, nib, before.left, after.left);
  if (rightSweep > 0) addArc(right, nib, before.right, rightSweep);
  else addOverlap(right, nib, before.right, after.right);
}

/**
 * Adds the polygon around the nibs from `first` to `last` to a path; the nibs beyond only guide the curve. It
 * overlaps itself where the way does, always turning the same way, so a fill by the nonzero rule is even.
 * Outlines of one path may overlap each other likewise. A part that others follow ends flat: were both round where
 * they meet, two fills would show there as a dot.
 */
export function traceOutline(
  path: OutlinePath,
  nibs: readonly Nib[],
  first = 0,
  last = nibs.length - 1,
): void {
  if (last < first) return;
  const way = smoothWay(nibs, first, last);
  const left: Vertices = [];
  const right: Vertices = [];
  let nib = way[0]!;
  let before: Leg | undefined;
  for (const next of way.slice(1)) {
    const leg = legBetween(nib, next);
    if (before) addJoint(left, right, nib, before, leg);
    else addArc(left, nib, leg.right, 2 * leg.spread - fullTurn);
    nib = next;
    before = leg;
  }
  if (!before) {
    addArc(left, nib, { x: 1, y: 0 }, -fullTurn);
  } else if (last === nibs.length - 1) {
    addArc(left, nib, before.left, -2 * before.spread);
  } else {
    addVertex(left, nib, before.left.x, before.left.y);
    addVertex(left, nib, before.right.x, before.right.y);
  }

  path.moveTo(left[0]!, left[1]!);
  for (let index = 2; index < left.length; index += 2) path.lineTo(left[index]!, left[index + 1]!);
  for (let index = right.length - 2; index >= 0; index -= 2) path.lineTo(right[index]!, right[index + 1]!);
  path.closePath();
}
