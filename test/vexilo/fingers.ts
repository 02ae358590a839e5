import type { Page } from "playwright-core";
import type { Place } from "../support/hands.ts";

/** Several fingers on a page, each known by its number: `send("touchStart", { 0: [100, 100], 1: [200, 100] })`. */
export async function useFingers(page: Page) {
  const devices = await page.context().newCDPSession(page);
  /** "touchEnd" lifts those that are named, or all. */
  return (type: "touchStart" | "touchMove" | "touchEnd", fingers: Record<number, Place> = {}) =>
    devices.send("Input.dispatchTouchEvent", {
      type,
      touchPoints: Object.entries(fingers).map(([id, [x, y]]) => ({ id: Number(id), x, y })),
    });
}

/** What the stage shows at these places, each as "r,g,b". */
export const colorsAt = (page: Page, ...places: Place[]) =>
  page
    .locator(".stage > canvas")
    .evaluate(
      (canvas: HTMLCanvasElement, places) =>
        places.map(([x, y]) => canvas.getContext("2d")!.getImageData(x, y, 1, 1).data.slice(0, 3).join()),
      places,
    );
