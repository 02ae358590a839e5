import type { BoardCard } from "../../../../shared/boards.ts";
import type { Size } from "../../../../shared/size.ts";
import { contentRect, meetingProjectionSlot, type SlotRect } from "../../writingBoards/layout.ts";

/** Every board shows as a pane of glass, and writes inside the pane's frame. */
interface GlassPane {
  /** The board's shape in its slot, before any seam was opened. */
  letterbox: SlotRect;
  glass: SlotRect;
  writing: SlotRect;
}

export type BoardShape = Pick<BoardCard, "position" | "widthMm" | "heightMm">;

/** In dip. */
const glassFrame = { left: 5, top: 4, right: 7, bottom: 9 };
const seam = 4;
/** Panes that overlap by more lie on top of each other, not side by side. */
const deepestOverlap = 12;

interface Axis {
  start: "x" | "y";
  length: "w" | "h";
}
const across: Axis = { start: "x", length: "w" };
const down: Axis = { start: "y", length: "h" };
const other = (axis: Axis) => (axis === across ? down : across);
const end = (rect: SlotRect, { start, length }: Axis) => rect[start] + rect[length];
const shared = (a: SlotRect, b: SlotRect, axis: Axis) =>
  Math.min(end(a, axis), end(b, axis)) - Math.max(a[axis.start], b[axis.start]);

export function sameRect(a: SlotRect, b: SlotRect, within: number): boolean {
  return (["x", "y", "w", "h"] as const).every((side) => Math.abs(a[side] - b[side]) < within);
}

export const overlap = (a: SlotRect, b: SlotRect): boolean =>
  shared(a, b, across) > 0 && shared(a, b, down) > 0;

/** Pulls two panes that follow each other along the axis apart; false when they do not. */
function openSeam(a: SlotRect, b: SlotRect, axis: Axis): boolean {
  const { start, length } = axis;
  const [first, second] = a[start] <= b[start] ? [a, b] : [b, a];
  const space = second[start] - end(first, axis);
  const side = other(axis);
  if (space >= seam || space < -deepestOverlap) return false;
  if (shared(a, b, side) < Math.min(a[side.length], b[side.length]) / 2) return false;
  const each = (seam - space) / 2;
  first[length] = Math.max(1, first[length] - each);
  second[start] += each;
  second[length] = Math.max(1, second[length] - each);
  return true;
}

/** From where to where the pane reaches with its frame, which stops at the canvas's edge and keeps seams open. */
function framed(pane: SlotRect, all: SlotRect[], axis: Axis, extent: number, before: number, after: number) {
  const [from, to] = [pane[axis.start], end(pane, axis)];
  let [low, high] = [Math.max(0, from - before), Math.min(extent, to + after)];
  for (const next of all) {
    if (next === pane || shared(pane, next, other(axis)) <= 0) continue;
    // Each of two neighbours has half of what lies between them beyond the seam.
    if (next[axis.start] < from - 0.5)
      low = Math.max(low, Math.min(from, (from + end(next, axis) + seam) / 2));
    if (end(next, axis) > to + 0.5) high = Math.min(high, Math.max(to, (to + next[axis.start] - seam) / 2));
  }
  return [low, high - low] as const;
}

function insetWriting(glass: SlotRect): SlotRect {
  const { left, top, right, bottom } = glassFrame;
  const [w, h] = [glass.w - left - right, glass.h - top - bottom];
  return w < 1 || h < 1 ? glass : { x: glass.x + left, y: glass.y + top, w, h };
}

export function layoutBoardGlasses(letterboxes: readonly SlotRect[], { width, height }: Size): GlassPane[] {
  const panes = letterboxes.map((letterbox) => ({ ...letterbox }));
  for (const [index, pane] of panes.entries()) {
    for (const next of panes.slice(index + 1)) if (!openSeam(pane, next, across)) openSeam(pane, next, down);
  }
  return panes.flatMap((pane, index) => {
    const [x, w] = framed(pane, panes, across, width, glassFrame.left, glassFrame.right);
    const [y, h] = framed(pane, panes, down, height, glassFrame.top, glassFrame.bottom);
    const glass = { x, y, w, h };
    return w < 1 || h < 1 ? [] : { letterbox: letterboxes[index]!, glass, writing: insetWriting(glass) };
  });
}

export function letterboxOf(
  { position, widthMm, heightMm }: BoardShape,
  { width, height }: Size,
): SlotRect | undefined {
  return contentRect(meetingProjectionSlot(position), widthMm, heightMm, width, height);
}

/** Boards of one shape in one slot share a pane. */
export function boardPanes(boards: readonly BoardShape[], size: Size): GlassPane[] {
  const letterboxes: SlotRect[] = [];
  for (const board of boards) {
    const box = letterboxOf(board, size);
    if (!box || box.w < 1 || box.h < 1) continue;
    if (!letterboxes.some((known) => sameRect(known, box, 1))) letterboxes.push(box);
  }
  return layoutBoardGlasses(letterboxes, size);
}

/** Where one board writes among these. */
export function meetingWritingRect(
  boards: readonly BoardShape[],
  board: BoardShape,
  size: Size,
): SlotRect | undefined {
  const mine = letterboxOf(board, size);
  return (
    mine && (boardPanes(boards, size).find(({ letterbox }) => sameRect(letterbox, mine, 1))?.writing ?? mine)
  );
}
