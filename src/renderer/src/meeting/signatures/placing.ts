import { clamp } from "../../../../shared/clamp.ts";
import type { Size } from "../../../../shared/size.ts";
import type { Point, Stroke } from "../../document/document.ts";
import { cloneStroke, sameValue } from "../../document/pages.ts";
import { type Bounds, pointBounds } from "../../document/rotatedBox.ts";
import { at, distance, zero } from "../../document/vector.ts";
import { around, overlap, pathBox } from "../../ink/inkBox.ts";
import { meetingPenWidth } from "../../ink/width.ts";
import { isSignature, type StrokesChange } from "../paper.ts";
import { type MoveRegion, measureSignBand, signatureMoveRegion, signatureSlots } from "./band.ts";

/**
 * Where signatures stand in a list of strokes. Each change works from the list that it is given, since editing's
 * undo steps may hold other signers than the page does.
 */

type Strokes = readonly Stroke[];

/** What the band is measured for. */
export interface SignRoom extends Size {
  reserveCorner: boolean;
}

const signatureColor = "#2A2E32";
const slotPadding = 8;
const hitReach = 20;
/** Less than this in dip is not worth centring. */
const slack = 0.5;
/** Every point of a signature costs on each repaint, and a phone may send far more than a slot shows. */
const enoughPoints = 1000;
const leastGap = 0.5;
/** What rounding leaves of a move that is none. */
const noMove = 1e-6;

const bandFor = (signers: number, { width, height, reserveCorner }: SignRoom) =>
  measureSignBand(width, height, signers, reserveCorner);
const slotsFor = (signers: number, room: SignRoom) =>
  signatureSlots(signers, bandFor(signers, room), room.width, room.height);

export const holdsSigner = (strokes: Strokes, signer: string): boolean =>
  strokes.some(({ signClientId }) => signClientId === signer);

/** The box around each signature, in the order of the slots. */
export function signatureBoxes(strokes: Strokes): Map<string, Bounds> {
  const boxes = new Map<string, Bounds>();
  for (const stroke of strokes) {
    const signer = stroke.signClientId;
    if (!signer || stroke.points.length === 0) continue;
    const others = boxes.get(signer);
    boxes.set(signer, others ? around([others, pathBox(stroke)]) : pathBox(stroke));
  }
  return boxes;
}

const pathLength = (line: readonly Point[]) =>
  line.reduce((sum, point, index) => sum + distance(point, line[index - 1] ?? point), 0);

/** Leaves out points until the way between two is as long as the gap; the ends stay. */
function thin(line: readonly Point[], gap: number): Point[] {
  let way = gap;
  return line.filter((point, index) => {
    way += distance(point, line[index - 1] ?? point);
    const kept = way >= gap || index === line.length - 1;
    if (kept) way = 0;
    return kept;
  });
}

const scaleToFit = (w: number, h: number, slot: Bounds) =>
  Math.min((slot.w - 2 * slotPadding) / w, (slot.h - 2 * slotPadding) / h);

/** The lines from a phone's pad, as large as fits into the slot and in its middle. */
function mapToSlot(lines: readonly (readonly Point[])[], slot: Bounds): Point[][] {
  const box = pointBounds(lines.flat());
  if (!box || !Number.isFinite(box.w + box.h)) return [];
  const [w, h] = [Math.max(1, box.w), Math.max(1, box.h)];
  const scale = scaleToFit(w, h, slot);
  const [left, top] = [slot.x + (slot.w - w * scale) / 2, slot.y + (slot.h - h * scale) / 2];
  const fitted = lines
    .filter((line) => line.length >= 2)
    .map((line) => line.map(({ x, y }) => at(left + (x - box.x) * scale, top + (y - box.y) * scale)));
  const length = fitted.reduce((sum, line) => sum + pathLength(line), 0);
  return fitted.map((line) => thin(line, Math.max(leastGap, length / enoughPoints)));
}

/** Moves each signature by its offset; one that stays keeps its records. */
function shift(strokes: Strokes, offsets: ReadonlyMap<string, Point>): Stroke[] {
  return strokes.map((stroke) => {
    const { x, y } = offsets.get(stroke.signClientId ?? "") ?? zero;
    return Math.hypot(x, y) < noMove ? stroke : cloneStroke(stroke, x, y);
  });
}

/** A restore on a larger display enlarges signatures, but not their slots. */
function shrinkToSlots(strokes: Strokes, room: SignRoom): Stroke[] {
  const boxes = signatureBoxes(strokes);
  const slot = slotsFor(1, room)[0]!;
  return strokes.map((stroke) => {
    const box = boxes.get(stroke.signClientId ?? "");
    if (!box || (box.w <= slot.w && box.h <= slot.h)) return stroke;
    const scale = scaleToFit(box.w, box.h, slot);
    const points = stroke.points.map((point) => ({
      ...point,
      x: box.x + (point.x - box.x) * scale,
      y: box.y + (point.y - box.y) * scale,
    }));
    return { ...stroke, points };
  });
}

/** Every signature goes to the middle of its slot. */
function reflow(given: Strokes, room: SignRoom): Stroke[] {
  const strokes = shrinkToSlots(given, room);
  const boxes = [...signatureBoxes(strokes)];
  const slots = slotsFor(boxes.length, room);
  const offsets = new Map<string, Point>();
  for (const [index, [signer, box]] of boxes.entries()) {
    const slot = slots[index]!;
    const offset = at(slot.x + (slot.w - box.w) / 2 - box.x, slot.y + (slot.h - box.h) / 2 - box.y);
    if (Math.max(Math.abs(offset.x), Math.abs(offset.y)) >= slack) offsets.set(signer, offset);
  }
  return shift(strokes, offsets);
}

/** Lists that come out alike share their new records, or editing would take the difference for a step of its own. */
function sharingRecords(change: StrokesChange): StrokesChange {
  const made = new Map<string, Stroke>();
  return (strokes) => {
    const old = new Set(strokes.filter(isSignature));
    let count = 0;
    return change(strokes).map((stroke) => {
      if (!isSignature(stroke) || old.has(stroke)) return stroke;
      const key = JSON.stringify([count++, stroke.signClientId, stroke.points.length, pathBox(stroke)]);
      if (!made.has(key)) made.set(key, stroke);
      return made.get(key)!;
    });
  };
}

const without = (strokes: Strokes, signer: string) =>
  strokes.filter(({ signClientId }) => signClientId !== signer);

/** The others close the gap. */
export function removeSignature(signer: string, room: SignRoom): StrokesChange {
  return sharingRecords((strokes) =>
    holdsSigner(strokes, signer) ? reflow(without(strokes, signer), room) : [...strokes],
  );
}

/** It takes the last slot, and the place of what that signer had written before. */
export function addSignature(
  signer: string,
  lines: readonly (readonly Point[])[],
  room: SignRoom,
): StrokesChange {
  const width = meetingPenWidth(room.width, room.height);
  return sharingRecords((strokes) => {
    const others = without(strokes, signer);
    const slot = slotsFor(signatureBoxes(others).size + 1, room).at(-1)!;
    const signature = mapToSlot(lines, slot).map(
      (line): Stroke => ({
        color: signatureColor,
        size: 2,
        kind: "pen",
        pointer: "pen",
        signClientId: signer,
        points: line.map((point) => ({ ...point, pressure: 0.5, width })),
      }),
    );
    return reflow([...others, ...signature], room);
  });
}

/** A signature that is larger than the region goes on covering it. */
function clampAxis(position: number, size: number, step: number, start: number, end: number): number {
  return clamp(position + step, Math.min(start, end - size), Math.max(start, end - size)) - position;
}

const clampDelta = (box: Bounds, step: Point, { left, top, right, bottom }: MoveRegion) =>
  at(clampAxis(box.x, box.w, step.x, left, right), clampAxis(box.y, box.h, step.y, top, bottom));

/** Takes the step of each signature as far as the band allows; without a band nothing moves. */
function stepWithin(
  strokes: Strokes,
  room: SignRoom,
  stepOf: (signer: string) => Point | undefined,
): Stroke[] {
  const boxes = signatureBoxes(strokes);
  const band = bandFor(boxes.size, room);
  const offsets = new Map<string, Point>();
  for (const [signer, box] of boxes) {
    const step = stepOf(signer);
    if (band && step) offsets.set(signer, clampDelta(box, step, signatureMoveRegion(band)));
  }
  return shift(strokes, offsets);
}

export function moveSignature(signer: string, step: Point, room: SignRoom): StrokesChange {
  return (strokes) => stepWithin(strokes, room, (each) => (each === signer ? step : undefined));
}

function collisions(strokes: Strokes): number {
  const boxes = [...signatureBoxes(strokes).values()];
  return boxes.flatMap((box, index) => boxes.slice(index + 1).filter((other) => overlap(box, other))).length;
}

/**
 * Brings back what lies outside the band, by the shortest way. Where that would put one signature on another, as
 * when two rows become one, they all take their slots instead.
 */
export function pullIntoBand(room: SignRoom): StrokesChange {
  return sharingRecords((strokes) => {
    const pulled = stepWithin(strokes, room, () => zero);
    const fine = sameValue(pulled, strokes) || collisions(pulled) <= collisions(strokes);
    return fine ? pulled : reflow(strokes, room);
  });
}

/** The signer at a point; of several, the one who was drawn last. */
export function hitClient(strokes: Strokes, { x, y }: Point): string | undefined {
  const boxes = signatureBoxes(strokes);
  const near = (at: number, start: number, size: number) =>
    at >= start - hitReach && at <= start + size + hitReach;
  return strokes.findLast(({ signClientId = "" }) => {
    const box = boxes.get(signClientId);
    return box && near(x, box.x, box.w) && near(y, box.y, box.h);
  })?.signClientId;
}
