// What an event of a mouse, a finger or a screen pen says about ink.

import type { PointerKind } from "../document/document.ts";

export function pointerKind({ pointerType }: PointerEvent): PointerKind {
  return pointerType === "pen" || pointerType === "touch" ? pointerType : "mouse";
}

export function pressureOf(
  { pressure }: PointerEvent,
  { pressureEnabled }: { pressureEnabled: boolean },
): number {
  return pressureEnabled && pressure > 0 ? pressure : 0.5;
}

/** Everything the device reported since the last event. */
export function samplesOf(event: PointerEvent): PointerEvent[] {
  const samples = event.getCoalescedEvents();
  return samples.length > 0 ? samples : [event];
}
