import { clamp } from "../../../../shared/clamp.ts";
import type { Extent } from "../../../../shared/size.ts";
import type { Bounds } from "../../document/rotatedBox.ts";

/* Where the windowed sub-board lies in the board's window. */

const minWidth = 480;
const minHeight = 360;
const firstShare = 0.45;

/** What a press on the bottom bar takes hold of. */
export type Grip = "move" | "left" | "right";

const side = (wanted: number, least: number, room: number) =>
  clamp(Math.round(wanted), Math.min(least, room), room);

export function clampFrame(frame: Bounds, area: Extent): Bounds {
  const w = side(frame.w, minWidth, area.w);
  const h = side(frame.h, minHeight, area.h);
  return { x: clamp(Math.round(frame.x), 0, area.w - w), y: clamp(Math.round(frame.y), 0, area.h - h), w, h };
}

export function firstFrame(area: Extent): Bounds {
  const [w, h] = [Math.round(area.w * firstShare), Math.round(area.h * firstShare)];
  return clampFrame({ x: (area.w - w) / 2, y: (area.h - h) / 2, w, h }, area);
}

/** The frame of the press after the pointer has come so far. */
export function dragFrame(start: Bounds, grip: Grip, dx: number, dy: number, area: Extent): Bounds {
  const { x, y } = start;
  if (grip === "move") return clampFrame({ ...start, x: x + dx, y: y + dy }, area);
  const h = side(start.h + dy, minHeight, area.h - y);
  if (grip === "right") return { x, y, w: side(start.w + dx, minWidth, area.w - x), h };
  const right = x + start.w;
  const w = side(start.w - dx, minWidth, right);
  return { x: right - w, y, w, h };
}
