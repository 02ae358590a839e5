import { clamp } from "../../../../shared/clamp.ts";
import type { Extent } from "../../../../shared/size.ts";
import type { Point } from "../../document/document.ts";
import { keepWithin } from "../../ui/place.ts";

/* The sheet is as large as the window; its offset says how far it was pulled aside. */

/** So much of it stays in view on each axis, to take hold of. */
const minVisible = 96;
const chromeMargin = 12;
const barInset = 8;

export function clampOffset({ x, y }: Point, { w, h }: Extent): Point {
  const within = (offset: number, side: number) =>
    clamp(offset, Math.min(0, minVisible - side), Math.max(0, side - minVisible));
  return { x: within(x, w), y: within(y, h) };
}

/** Where the buttons lie on the sheet: at the right of what shows of it, half way down. */
export function barPlace({ x, y }: Point, { w, h }: Extent, bar: Extent): Point {
  const shows = Math.min(w - Math.abs(x), h - Math.abs(y)) >= barInset;
  const [left, right] = shows ? [Math.max(0, -x), Math.min(w, w - x)] : [0, w];
  const [top, bottom] = shows ? [Math.max(0, -y), Math.min(h, h - y)] : [0, h];
  return {
    x: keepWithin(Math.max(right - bar.w - chromeMargin, left + barInset), bar.w, w, barInset),
    y: keepWithin((top + bottom - bar.h) / 2, bar.h, h, barInset),
  };
}
