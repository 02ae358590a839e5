import { clamp } from "../../../shared/clamp.ts";
import type { Bounds } from "../../../shared/size.ts";
import type { Point } from "../document/document.ts";
import type { Move } from "../document/vector.ts";
import type { MessageKey } from "../language.ts";

/** A part of the board canvas, by fractions of its width and height. */
export interface LayoutSlot {
  key: MessageKey;
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

/** Slots that boards share a screen in; each board stores the position number of its slot. */
export interface LayoutTemplate {
  positions: number[];
  slots: LayoutSlot[];
}

/** In dip of the board canvas. */
export type SlotRect = Bounds;

interface DividerLine {
  vertical: boolean;
  /** Fraction of the canvas width for a vertical line, of its height for a horizontal one. */
  at: number;
}

type SlotRow = [position: number, key: MessageKey, x0: number, y0: number, x1: number, y1: number];

function template(...rows: SlotRow[]): LayoutTemplate {
  return {
    positions: rows.map(([position]) => position),
    slots: rows.map(([, key, x0, y0, x1, y1]) => ({ key, x0, y0, x1, y1 })),
  };
}

const full = template([5, "settings.layout_slot_fullscreen", 0, 0, 1, 1]);
const leftRight = template(
  [1, "settings.layout_slot_left", 0, 0, 0.5, 1],
  [2, "settings.layout_slot_right", 0.5, 0, 1, 1],
);
const topBottom = template(
  [3, "settings.layout_slot_top", 0, 0, 1, 0.5],
  [4, "settings.layout_slot_bottom", 0, 0.5, 1, 1],
);
const quarters = template(
  [6, "settings.layout_slot_top_left", 0, 0, 0.5, 0.5],
  [8, "settings.layout_slot_bottom_left", 0, 0.5, 0.5, 1],
  [7, "settings.layout_slot_top_right", 0.5, 0, 1, 0.5],
  [9, "settings.layout_slot_bottom_right", 0.5, 0.5, 1, 1],
);
const thirds = template(
  [10, "settings.layout_slot_top", 0, 0, 1, 0.333],
  [11, "settings.layout_slot_middle", 0, 0.333, 1, 0.667],
  [12, "settings.layout_slot_bottom", 0, 0.667, 1, 1],
);
const six = template(
  [13, "settings.layout_slot_six_tl", 0, 0, 0.333, 0.5],
  [14, "settings.layout_slot_six_tc", 0.333, 0, 0.667, 0.5],
  [15, "settings.layout_slot_six_tr", 0.667, 0, 1, 0.5],
  [16, "settings.layout_slot_six_bl", 0, 0.5, 0.333, 1],
  [17, "settings.layout_slot_six_bc", 0.333, 0.5, 0.667, 1],
  [18, "settings.layout_slot_six_br", 0.667, 0.5, 1, 1],
);

export const layoutTemplates = [full, leftRight, topBottom, quarters, thirds, six];

/** Only one template's lines are drawn, even when boards of several are present: the first of these in use. */
const dividerOrder = [six, thirds, quarters, leftRight, topBottom];

function slotFor(position: number): LayoutSlot | undefined {
  const owner = layoutTemplates.find(({ positions }) => positions.includes(position));
  return owner?.slots[owner.positions.indexOf(position)];
}

function slotRect(position: number, width: number, height: number): SlotRect | undefined {
  const slot = slotFor(position);
  if (!slot || width < 1 || height < 1) return undefined;
  const w = (slot.x1 - slot.x0) * width;
  const h = (slot.y1 - slot.y0) * height;
  return w < 1 || h < 1 ? undefined : { x: slot.x0 * width, y: slot.y0 * height, w, h };
}

/** Where a board writes: its letterbox inside its slot, or the whole slot when its size is unknown. */
export function contentRect(
  position: number,
  widthMm: number,
  heightMm: number,
  width: number,
  height: number,
): SlotRect | undefined {
  const slot = slotRect(position, width, height);
  if (!slot || !(widthMm > 0 && heightMm > 0)) return slot;
  const aspect = widthMm / heightMm;
  if (aspect > slot.w / slot.h) {
    const h = slot.w / aspect;
    return { ...slot, y: slot.y + (slot.h - h) / 2, h };
  }
  const w = slot.h * aspect;
  return { ...slot, x: slot.x + (slot.w - w) / 2, w };
}

/** Maps a point of the board, 0 to 1, into its rectangle on the canvas; a point outside lands on the edge. */
export function mapInto({ x, y, w, h }: SlotRect, nx: number, ny: number): Point {
  return { x: x + clamp(nx, 0, 1) * w, y: y + clamp(ny, 0, 1) * h };
}

/** How far apart two boards write, in dip; below 0 where they share a part of the canvas. */
export const gapBetween = (a: SlotRect, b: SlotRect): number =>
  Math.max(a.x - b.x - b.w, b.x - a.x - a.w, a.y - b.y - b.h, b.y - a.y - a.h);

/** From each place in one rectangle to the same one in the other. */
export const betweenRects =
  (old: SlotRect, next: SlotRect): Move =>
  (point) => ({
    ...point,
    x: next.x + ((point.x - old.x) * next.w) / old.w,
    y: next.y + ((point.y - old.y) * next.h) / old.h,
  });

/** Cross projection shows the left board on the right half and the other way round. */
export function layout2ShownPosition(position: number, crossProject: boolean): number {
  if (!crossProject) return position;
  if (position === 1) return 2;
  return position === 2 ? 1 : position;
}

/** Meetings project onto the halves or onto the whole canvas. */
export function meetingProjectionSlot(position: number): 1 | 2 | 5 {
  return position === 1 || position === 2 ? position : 5;
}

function interiorLines({ slots }: LayoutTemplate): DividerLine[] {
  const inner = (starts: number[]) => [...new Set(starts)].filter((at) => at > 0).sort((a, b) => a - b);
  return [
    ...inner(slots.map(({ x0 }) => x0)).map((at) => ({ vertical: true, at })),
    ...inner(slots.map(({ y0 }) => y0)).map((at) => ({ vertical: false, at })),
  ];
}

export function dividerLines(positions: number[]): DividerLine[] {
  const used = dividerOrder.find((each) => each.positions.some((position) => positions.includes(position)));
  return used ? interiorLines(used) : [];
}
