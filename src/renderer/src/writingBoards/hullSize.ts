import type { MeasuredRect } from "./hullGeometry.ts";

type ChangeKind = "shrink" | "grow" | "tighten";

/** The size of one contact, outline by outline: watched until it is stable, then locked, then followed where it changes. */
export interface SizeTrack {
  state: "watching" | "locked" | "following";
  /** The long side. */
  width: number;
  /** The short side. */
  height: number;
  /** Solid outlines in a row that agree with this size. */
  stableCount: number;
  /** A change that the next outline has to confirm. */
  pending?: { kind: ChangeKind; width: number; height: number };
  /** The short side when it was last stable, to tell a speck from the eraser. */
  guardShort: number;
}

const stableOutlines = 6;
const solidFill = 0.85;
const looseFill = 0.7;

function isSolid({ fill }: MeasuredRect): boolean {
  return fill >= solidFill;
}

function closeSize(a: { width: number; height: number }, b: { width: number; height: number }): boolean {
  const close = (one: number, other: number) => Math.abs(one - other) <= 0.08 * Math.max(one, other);
  return close(a.width, b.width) && close(a.height, b.height);
}

function take(track: SizeTrack, { width, height }: MeasuredRect): void {
  track.width = width;
  track.height = height;
}

export function startSize(measured: MeasuredRect): SizeTrack {
  const { width, height } = measured;
  return { state: "watching", width, height, stableCount: isSolid(measured) ? 1 : 0, guardShort: height };
}

/** Takes the next outline in; `clear` tells that it is long enough for its angle to mean something. */
export function followSize(track: SizeTrack, measured: MeasuredRect, clear: boolean): void {
  if (track.state === "watching") watchSize(track, measured);
  else if (track.state === "locked") considerRelock(track, measured, clear);
  else followContact(track, measured, clear);
}

function lockWhenStable(track: SizeTrack): void {
  if (track.stableCount < stableOutlines) return;
  track.state = "locked";
  track.guardShort = track.height;
}

function watchSize(track: SizeTrack, measured: MeasuredRect): void {
  if (!isSolid(measured)) {
    track.stableCount = 0;
    return;
  }
  if (closeSize(measured, track)) track.stableCount++;
  else {
    track.stableCount = 1;
    take(track, measured);
  }
  if (track.stableCount === stableOutlines) take(track, measured);
  lockWhenStable(track);
}

function changeKind(track: SizeTrack, measured: MeasuredRect, clear: boolean): ChangeKind | undefined {
  const long = measured.width / track.width;
  const short = measured.height / track.height;
  const trusted = clear && isSolid(measured);
  const speck = measured.fill < looseFill || measured.width < track.height / 2;
  if (!speck && long <= 0.8 && long * short <= 0.75) return "shrink";
  if (trusted && long >= 1.12 && short >= 1.12) return "grow";
  if (trusted && short <= 0.92 && long >= 0.82 && long <= 1.18) return "tighten";
  return undefined;
}

/** A locked size changes when two outlines in a row ask for it. */
function considerRelock(track: SizeTrack, measured: MeasuredRect, clear: boolean): void {
  const { pending } = track;
  delete track.pending;
  const kind = changeKind(track, measured, clear);
  if (!kind) return;
  if (pending?.kind !== kind || (kind === "tighten" && !closeSize(measured, pending))) {
    track.pending = { kind, width: measured.width, height: measured.height };
    return;
  }
  take(track, measured);
  if (kind === "tighten") return;
  track.state = "following";
  track.stableCount = 1;
}

function followContact(track: SizeTrack, measured: MeasuredRect, clear: boolean): void {
  const trusted = clear && isSolid(measured);
  const larger = measured.width * measured.height > 1.15 * track.width * track.height;
  if (measured.width < track.guardShort / 2 || measured.fill < looseFill || (larger && !trusted)) {
    track.stableCount = 0;
  } else if (trusted && closeSize(measured, track)) {
    track.stableCount++;
    lockWhenStable(track);
  } else {
    take(track, measured);
    track.stableCount = trusted ? 1 : 0;
  }
}
