/*
 * For what floats over the window at a place of its own.
 *   placeBox(lens, { x, y, w, h });   moveTo(menu, { x, y });   windowSize().w
 */

import type { Bounds, Extent } from "../../../shared/size.ts";

export const windowSize = (): Extent => ({ w: window.innerWidth, h: window.innerHeight });

/** Where something of a length starts on one axis to stay in a room; where it can't, its start stays in view. */
export function keepWithin(start: number, length: number, room: number, inset = 0): number {
  return Math.max(inset, Math.min(start, room - length - inset));
}

/**
 * Where a menu stands centred under a box. Where it would pass the room's foot it goes above the box, and failing
 * that over it. `inset` is kept from the room's sides and top.
 */
export function placeUnder(box: Bounds, menu: Extent, room: Extent, gap: number, inset: number) {
  const lowest = room.h - menu.h;
  const below = box.y + box.h + gap;
  const above = box.y - menu.h - gap;
  return {
    x: keepWithin(box.x + (box.w - menu.w) / 2, menu.w, room.w, inset),
    y: below <= lowest ? below : above >= inset ? above : Math.max(inset, lowest),
  };
}

/** Moves an element that lies at its parent's top left corner, without laying out or painting anything. */
export function moveTo(element: HTMLElement, { x, y }: { x: number; y: number }): void {
  // Between two device pixels texts and lines would blur.
  const snap = (length: number) => Math.round(length * devicePixelRatio) / devicePixelRatio;
  element.style.translate = `${snap(x)}px ${snap(y)}px`;
}

export function placeBox(element: HTMLElement, box: Bounds): void {
  moveTo(element, box);
  element.style.width = `${box.w}px`;
  element.style.height = `${box.h}px`;
}
