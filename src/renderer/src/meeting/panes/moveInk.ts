import type { Stroke } from "../../document/document.ts";
import { pointBounds } from "../../document/rotatedBox.ts";
import { inkWidth } from "../../ink/width.ts";
import type { SlotRect } from "../../writingBoards/layout.ts";
import { isSignature, type StrokesChange } from "../paper.ts";

/** Ink follows the rectangle that it was written in. Its lines grow by three different rules, as the causes differ. */

export interface WritingMove {
  old: SlotRect;
  next: SlotRect;
}

const ratios = ({ old, next }: WritingMove) => [next.w / old.w, next.h / old.h] as const;
const mean = ([sx, sy]: readonly [number, number]) => (sx + sy) / 2;
export const nearlyOne = (ratio: number): boolean => Math.abs(ratio - 1) < 1e-4;

function holding(moves: readonly WritingMove[], stroke: Stroke, reach: number): WritingMove | undefined {
  const box = pointBounds(stroke.points);
  if (!box) return undefined;
  const [x, y] = [box.x + box.w / 2, box.y + box.h / 2];
  return moves.find(
    ({ old }) =>
      x >= old.x - reach && x <= old.x + old.w + reach && y >= old.y - reach && y <= old.y + old.h + reach,
  );
}

/** Whether ink would end up on that of a board that has left. */
export function landsOnOthers(moves: readonly WritingMove[], strokes: readonly Stroke[]): boolean {
  const places = moves.map(({ next }) => ({ old: next, next }));
  return strokes.some(
    (stroke) => !isSignature(stroke) && !holding(moves, stroke, 1) && holding(places, stroke, 0),
  );
}

/** With `fixWidths` every point gets a width of its own; else only those that have one change. */
function moved(stroke: Stroke, move: WritingMove, factor: number, fixWidths: boolean): Stroke {
  const { old, next } = move;
  const [sx, sy] = ratios(move);
  const points = stroke.points.map((point) => ({
    ...point,
    x: next.x + (point.x - old.x) * sx,
    y: next.y + (point.y - old.y) * sy,
    ...((point.width || (fixWidths && !nearlyOne(factor))) && { width: inkWidth(stroke, point) * factor }),
  }));
  return { ...stroke, points, ...(stroke.baseWidth && { baseWidth: stroke.baseWidth * factor }) };
}

/** A stroke that several lists hold stays one record. */
function ofOrdinaryInk(change: (stroke: Stroke) => Stroke): StrokesChange {
  const once = mapOnce(change);
  return (strokes) => strokes.map((stroke) => (isSignature(stroke) ? stroke : once(stroke)));
}

/** Boards have got other panes. */
export function shiftInk(moves: readonly WritingMove[]): StrokesChange {
  return ofOrdinaryInk((stroke) => {
    const move = holding(moves, stroke, 1);
    if (!move) return stroke;
    const factor = mean(ratios(move));
    return { ...moved(stroke, move, factor, false), size: stroke.size * factor };
  });
}

/** The page's writing area has got another size. */
export function remapInk(moves: readonly WritingMove[]): StrokesChange {
  return ofOrdinaryInk((stroke) => {
    const move = moves.length === 1 ? moves[0] : holding(moves, stroke, 0);
    if (!move) return stroke;
    const [sx, sy] = ratios(move);
    return moved(stroke, move, Math.sqrt(sx * sy), true);
  });
}

/** The canvas has got another size. */
export function scaleInk(move: WritingMove): StrokesChange {
  const factor = mean(ratios(move));
  return ofOrdinaryInk((stroke) => ({ ...moved(stroke, move, factor, true), size: stroke.size * factor }));
}

/** Remembers what a function made of each record, so that lists that shared a record still do. */
function mapOnce<T extends object>(change: (record: T) => T): (record: T) => T {
  const results = new Map<T, T>();
  return (record) => {
    const known = results.get(record) ?? change(record);
    results.set(record, known);
    return known;
  };
}
