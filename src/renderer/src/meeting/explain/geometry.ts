// Lengths are in window px.

import { clamp } from "../../../../shared/clamp.ts";
import type { Extent } from "../../../../shared/size.ts";
import type { Point } from "../../document/document.ts";
import { type Bounds, pointBounds } from "../../document/rotatedBox.ts";
import { distance } from "../../document/vector.ts";

const minPath = 28;
const minBox = 4;
const pad = 8;
const explainMin = 240;
const sideInset = 16;
/** What the card leaves free of the window's width. */
const besideCard = 602;
const leastHeight = 200;
const topFallback = 72;

/** False for a tap. */
export function pathReady(points: readonly Point[]): boolean {
  const length = points.slice(1).reduce((sum, point, before) => sum + distance(points[before]!, point), 0);
  return points.length >= 3 && length >= minPath;
}

/** What is captured for a path; nothing when too little of it lies in the window. */
export function captureBounds(points: readonly Point[], room: Extent): Bounds | undefined {
  const box = pointBounds(points);
  if (!box) return undefined;
  const [x, y] = [clamp(box.x - pad, 0, room.w), clamp(box.y - pad, 0, room.h)];
  const w = Math.min(room.w, box.x + box.w + pad) - x;
  const h = Math.min(room.h, box.y + box.h + pad) - y;
  return Math.min(w, h) < minBox ? undefined : { x, y, w, h };
}

/** In the middle of the window, between the toolbar and the bar of editing. */
export function cardBounds(room: Extent, toolbarBottom: number, editBarTop = room.h): Bounds {
  const y = toolbarBottom > 1 ? toolbarBottom + sideInset : topFallback;
  const w = Math.max(explainMin, room.w - besideCard);
  const h = Math.max(leastHeight, Math.min(room.h, editBarTop) - sideInset - y);
  return { x: Math.max(0, (room.w - w) / 2), y, w, h };
}
