import type { Page } from "playwright-core";

/**
 * Stops `performance.now()` in the page until its next load, so that no short time runs out on a busy machine.
 * Timers, frames and animations go on.
 */
export async function stopClock(page: Page): Promise<{ pass(ms: number): Promise<void> }> {
  const pass = await page.evaluateHandle(() => {
    let now = Math.ceil(performance.now());
    performance.now = () => now;
    return (ms: number) => {
      now += ms;
    };
  });
  return { pass: (ms) => pass.evaluate((run, time) => run(time), ms) };
}
