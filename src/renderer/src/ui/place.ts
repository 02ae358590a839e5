/*
 * For what floats over the window at a place of its own.
 *   placeBox(lens, { x, y, w, h });   moveTo(menu, { x, y });   windowSize().w
 */

import type { Extent } from "../../../shared/size.ts";

export const windowSize = (): Extent => ({ w: window.innerWidth, h: window.innerHeight });

/** Where something of a length starts on one axis to stay in a room; where it can't, its start stays in view. */
export function keepWithin(start: number, length: number, room: number, inset = 0): number {
  return Math.max(inset, Math.min(start, room - length - inset));
}

/** Moves an element that lies at its parent's top left corner, without laying out or painting anything. */
export function moveTo(element: HTMLElement, { x, y }: { x: number; y: number }): void {
  // Between two device pixels texts and lines would blur.
  const snap = (length: number) => Math.round(length * devicePixelRatio) / devicePixelRatio;
  element.style.translate = `${snap(x)}px ${snap(y)}px`;
}

export function placeBox(element: HTMLElement, box: Extent & { x: number; y: number }): void {
  moveTo(element, box);
  element.style.width = `${box.w}px`;
  element.style.height = `${box.h}px`;
}
