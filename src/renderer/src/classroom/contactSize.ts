import type { ContactSize } from "../ink/pensAndHands.ts";

/** Whether the platform reports how large a finger or pen on the screen is. */
export function contactSizeAvailable(): boolean {
  return !/Linux|Macintosh/.test(navigator.userAgent);
}

/** Whether screen pens report a pressure worth a switch. */
export function pressureToggleAvailable(): boolean {
  return !navigator.userAgent.includes("Macintosh");
}

/** The larger side of a screen contact in px; 0 when its size was not reported. */
export function screenContactSize({ width, height }: PointerEvent): number {
  const size = contactSizeAvailable() ? Math.max(width, height) : 0;
  return size > 1 ? size : 0;
}

/** No finger stays as fine as a pen, in mm of a board and px of the screen. */
export const fineTip = 6;

/** What a pointer of that size may be. Where sizes aren't reported or don't matter, every touch writes. */
export function screenContactKind(size: number, { pointerType }: PointerEvent, handPx?: number): ContactSize {
  if (pointerType !== "touch" || !contactSizeAvailable() || handPx === undefined) return "pen";
  if (size >= handPx) return "large";
  return size <= fineTip ? "fine" : "small";
}
