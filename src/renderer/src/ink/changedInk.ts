import type { Stroke, StrokePoint } from "../document/document.ts";
import type { Bounds } from "../document/rotatedBox.ts";
import { inkAlong, inkParts, overlap } from "./inkBox.ts";

interface ChangedInk {
  /** Boxes around all ink that only one of the lists has. */
  places: Bounds[];
  /** Whether they have any in common. */
  partial: boolean;
}

/** A stroke that only one of two lists has, with the number of common ones below it. */
interface Changed {
  stroke: Stroke;
  below: number;
}

/** So many points from a new end the way still bends otherwise than before. */
const bendReach = 2;

function onlyIn(strokes: readonly Stroke[], others: ReadonlySet<Stroke>): Changed[] {
  let below = 0;
  return strokes.flatMap((stroke) => {
    if (!others.has(stroke)) return { stroke, below };
    below++;
    return [];
  });
}

const pointsOf = (changed: readonly Changed[]) =>
  changed.reduce((count, { stroke }) => count + stroke.points.length, 0);

function sameLook(one: Stroke, other: Stroke): boolean {
  const [a, b] = [one, other].map((stroke) => ({ ...stroke, points: 0, grooveStart: 0 }));
  return Object.entries({ ...a, ...b }).every(([key]) => a![key as keyof Stroke] === b![key as keyof Stroke]);
}

/** Takes the pieces that are stretches of the stroke, by the index of their first point in it. */
function takePieces(whole: Changed, byStart: Map<StrokePoint | undefined, Changed>): Map<number, Stroke> {
  const { points } = whole.stroke;
  const found = new Map<number, Stroke>();
  for (let start = 0; start < points.length; start++) {
    const piece = byStart.get(points[start]);
    if (piece?.below !== whole.below || !sameLook(piece.stroke, whole.stroke)) continue;
    if (piece.stroke.points.some((point, index) => point !== points[start + index])) continue;
    found.set(start, piece.stroke);
    byStart.delete(points[start]);
    start += piece.stroke.points.length - 1;
  }
  return found;
}

/** The ink between the pieces, with their new ends. */
function cutOut(whole: Stroke, pieces: ReadonlyMap<number, Stroke>): Bounds[] {
  const last = whole.points.length - 1;
  const ends = [0, ...[...pieces].flatMap(([start, { points }]) => [start, start + points.length - 1]), last];
  return ends.flatMap((from, index) => {
    const to = ends[index + 1]!;
    if (index % 2 === 1 || (from === to && pieces.size > 0)) return [];
    return inkAlong(whole, Math.max(0, from - bendReach), Math.min(last, to + bendReach));
  });
}

/** Where one stroke crosses itself it looks otherwise than where two cross. */
function crossings(pieces: readonly Stroke[]): Bounds[] {
  return pieces.flatMap((piece, index) => {
    const others = pieces.slice(index + 1).flatMap(inkParts);
    return inkParts(piece).filter((part) => others.some((other) => overlap(part, other)));
  });
}

/**
 * Finds what looks different after a change; nothing is known when the strokes that stayed have another order. What
 * an eraser leaves of a stroke shares its points and looks as it did in it.
 */
export function changedInk(before: readonly Stroke[], after: readonly Stroke[]): ChangedInk | undefined {
  const old = new Set(before);
  const now = new Set(after);
  const stayed = before.filter((stroke) => now.has(stroke));
  const kept = after.filter((stroke) => old.has(stroke));
  if (kept.some((stroke, index) => stroke !== stayed[index])) return undefined;

  const gone = onlyIn(before, now);
  const come = onlyIn(after, old);
  // An eraser leaves pieces, and an undo makes them whole again.
  const [wholes, pieces] = pointsOf(gone) > pointsOf(come) ? [gone, come] : [come, gone];
  const byStart = new Map(pieces.map((piece) => [piece.stroke.points[0], piece]));
  const apart = new Set(pieces.map(({ stroke }) => stroke));
  const places = wholes.flatMap((whole) => {
    const own = takePieces(whole, byStart);
    for (const piece of own.values()) apart.delete(piece);
    return [...cutOut(whole.stroke, own), ...crossings([...own.values()])];
  });
  for (const stroke of apart) places.push(...inkParts(stroke));
  return { places, partial: kept.length > 0 || apart.size < pieces.length };
}
