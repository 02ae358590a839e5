import type { ContactSize } from "../ink/pensAndHands.ts";
import type { BoardSettings } from "./settings.ts";

/** Whether the platform reports how large a finger or pen on the screen is. */
export function contactSizeAvailable(): boolean {
  return !/Linux|Macintosh/.test(navigator.userAgent);
}

/** Whether screen pens report a pressure worth a switch. */
export function pressureToggleAvailable(): boolean {
  return !navigator.userAgent.includes("Macintosh");
}

/** The larger side of a screen contact in px; 0 when its size was not reported. */
export function screenContactSize(width: number, height: number): number {
  const size = Math.max(width, height);
  return size > 1 ? size : 0;
}

/** No finger is as fine as a passive pen, in px. */
const finePx = 5;

/** What a pointer of that size may be. Where sizes aren't reported, every touch writes. */
export function screenContactKind(
  size: number,
  { pointerType }: PointerEvent,
  { mainScreenEraserThreshold }: Pick<BoardSettings, "mainScreenEraserThreshold">,
): ContactSize {
  if (pointerType !== "touch" || !contactSizeAvailable()) return "pen";
  if (size >= mainScreenEraserThreshold) return "large";
  return size <= finePx ? "fine" : "small";
}
