/*
 * Moves the mouse along a way in one press, and records in the page how far apart its animation
 * frames come meanwhile.
 */
import type { Page } from "playwright-core";
import type { Place } from "../test/support/hands.ts";

export async function drag(page: Page, way: readonly Place[]): Promise<void> {
  await page.mouse.move(...way[0]!);
  await page.mouse.down();
  for (const place of way.slice(1)) await page.mouse.move(...place);
  await page.mouse.up();
}

/** The times in ms between frames while something is done, the longest first. */
export async function watchFrames(page: Page) {
  const seen = await page.evaluateHandle(() => {
    const times: number[] = [];
    let last = performance.now();
    requestAnimationFrame(function watch() {
      const now = performance.now();
      times.push(now - last);
      last = now;
      requestAnimationFrame(watch);
    });
    return times;
  });
  return async (work: () => Promise<unknown>): Promise<number[]> => {
    await page.waitForTimeout(300);
    // Empties the very array that the running callback fills; a new one would never receive a
    // time.
    await seen.evaluate((times) => times.splice(0));
    await work();
    // Leaves time for frames that the end of the work has held up.
    await page.waitForTimeout(300);
    return seen.evaluate((times) => times.toSorted((a, b) => b - a));
  };
}
