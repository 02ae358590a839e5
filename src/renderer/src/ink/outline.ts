import type { Point, Stroke, StrokePoint } from "../board/document.ts";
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
/** The way turns a corner where its direction changes by more than this. */
const cornerCosine = Math.cos((70 * Math.PI) / 180);
/** Between legs as short as those of handwriting, even a sharper turn is the end of a narrow loop. */
const shortLeg = 12;
const loopCosine = Math.cos((110 * Math.PI) / 180);
/** Longer legs are straight lines that somebody meant: the sides of a shape, a line along a ruler. */
const longestBend = 24;
/** Points closer than this lie on one spot. */
const sameSpot = 1e-3;
const fullTurn = 2 * Math.PI;

/** The way from one nib to the next. */
interface Leg {
  length: number;
  /** Unit vector along the leg. */
  x: number;
  y: number;
  /** Where the leg's edges touch a nib, as parts of its radius along the leg and to either side. */
  along: number;
  across: number;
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
  const x = to.x - from.x;
  const y = to.y - from.y;
  const length = Math.sqrt(x * x + y * y);
  // Where one nib covers the other, both edges lie on the line through them.
  const along = Math.min(1, Math.max(-1, (from.radius - to.radius) / length));
  return { length, x: x / length, y: y / length, along, across: Math.sqrt(1 - along * along) };
}

/** The direction in which the way runs through a nib; none where it turns a corner. */
function directionAt(before: Leg | undefined, after: Leg | undefined): Point | undefined {
  if (!before || !after) return before ?? after;
  const sharpest = Math.max(before.length, after.length) > shortLeg ? cornerCosine : loopCosine;
  if (before.x * after.x + before.y * after.y < sharpest) return undefined;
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
  const way: Nib[] = [];
  let before = first > 0 ? legBetween(nibs[first - 1]!, nibs[first]!) : undefined;
  let after: Leg | undefined;
  let start: Point | undefined;
  for (let index = first; index < last; index++) {
    const from = nibs[index]!;
    const to = nibs[index + 1]!;
    const following = nibs[index + 2];
    const leg = after ?? legBetween(from, to);
    if (index === first) start = directionAt(before, leg);
    after = following && legBetween(to, following);
    const end = directionAt(leg, after);
    way.push(from);
    if (start && end && leg.length <= longestBend) addBend(way, from, to, leg, start, end);
    before = leg;
    start = end;
  }
  way.push(nibs[last]!);
  return way;
}

function longestArc(radius: number): number {
  return Math.min(longestStep, Math.sqrt((8 * tolerance) / radius));
}

function addArc(vertices: Vertices, nib: Nib, start: number, sweep: number): void {
  const steps = Math.max(1, Math.ceil(Math.abs(sweep) / longestArc(nib.radius)));
  for (let step = 0; step <= steps; step++) {
    const angle = start + (sweep * step) / steps;
    vertices.push(nib.x + nib.radius * Math.cos(angle), nib.y + nib.radius * Math.sin(angle));
  }
}

/** One side of a joint: round where the legs part; through the middle where they overlap, which leaves no hole. */
function addCorner(vertices: Vertices, nib: Nib, start: number, sweep: number, parting: boolean): void {
  if (parting) {
    addArc(vertices, nib, start, sweep);
    return;
  }
  const { x, y, radius } = nib;
  const end = start + sweep;
  vertices.push(x + radius * Math.cos(start), y + radius * Math.sin(start), x, y);
  vertices.push(x + radius * Math.cos(end), y + radius * Math.sin(end));
}

function addJoint(left: Vertices, right: Vertices, nib: Nib, before: Leg, after: Leg): void {
  const { x, y, radius } = nib;
  const leftX = before.x * before.along - before.y * before.across;
  const leftY = before.y * before.along + before.x * before.across;
  const rightX = before.x * before.along + before.y * before.across;
  const rightY = before.y * before.along - before.x * before.across;
  const nextLeftX = after.x * after.along - after.y * after.across;
  const nextLeftY = after.y * after.along + after.x * after.across;
  const nextRightX = after.x * after.along + after.y * after.across;
  const nextRightY = after.y * after.along - after.x * after.across;
  const gap = Math.max(
    Math.abs(nextLeftX - leftX) + Math.abs(nextLeftY - leftY),
    Math.abs(nextRightX - rightX) + Math.abs(nextRightY - rightY),
  );
  // A gentle turn needs one vertex on each side, as long as the inner edge does not run backwards.
  if (gap < longestArc(radius) && radius * gap < Math.min(before.length, after.length)) {
    left.push(x + (radius * (leftX + nextLeftX)) / 2, y + (radius * (leftY + nextLeftY)) / 2);
    right.push(x + (radius * (rightX + nextRightX)) / 2, y + (radius * (rightY + nextRightY)) / 2);
    return;
  }
  const turn = Math.atan2(before.x * after.y - before.y * after.x, before.x * after.x + before.y * after.y);
  const narrowing = Math.acos(before.along) - Math.acos(after.along);
  addCorner(left, nib, Math.atan2(leftY, leftX), turn - narrowing, turn < narrowing);
  addCorner(right, nib, Math.atan2(rightY, rightX), turn + narrowing, turn > -narrowing);
}

/**
 * Adds the polygon around the nibs from `first` to `last` to a path; the nibs beyond only guide the curve. It
 * overlaps itself where the way does, always turning the same way, so a fill by the nonzero rule is even.
 * Outlines of one path may overlap each other likewise.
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
  for (let index = 1; index < way.length; index++) {
    const next = way[index]!;
    const leg = legBetween(nib, next);
    if (before) {
      addJoint(left, right, nib, before, leg);
    } else {
      const edge = Math.acos(leg.along);
      addArc(left, nib, Math.atan2(leg.y, leg.x) - edge, 2 * edge - fullTurn);
    }
    nib = next;
    before = leg;
  }
  if (before) {
    const edge = Math.acos(before.along);
    addArc(left, nib, Math.atan2(before.y, before.x) + edge, -2 * edge);
  } else {
    addArc(left, nib, 0, -fullTurn);
  }

  path.moveTo(left[0]!, left[1]!);
  for (let index = 2; index < left.length; index += 2) path.lineTo(left[index]!, left[index + 1]!);
  for (let index = right.length - 2; index >= 0; index -= 2) path.lineTo(right[index]!, right[index + 1]!);
  path.closePath();
}
