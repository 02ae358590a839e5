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
