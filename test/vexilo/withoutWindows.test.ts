/*
 * Both tests load pages into one shared browser page, where a stub stands in for the host's vexilo
 * object. The stub answers with fixed values and notes requests in asked, which the tests read
 * back to see what the page wanted from its host. The stub is installed before a page's own
 * scripts run, so it has to be registered before the first goto.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { openSourcePage, type SourcePage } from "../support/page.ts";
import { difference } from "../support/pixels.ts";

// The tool's pages from source, under a host that opens no window and whose frame only records.

declare global {
  var asked: unknown[][];
}

let source: SourcePage;
beforeAll(async () => {
  source = await openSourcePage({ width: 1024, height: 696 });
  await source.page.addInitScript(() => {
    // Init scripts run again on each navigation, so every test starts with an empty list.
    globalThis.asked = [];
    const noting =
      (answer: object) =>
      async (...request: unknown[]) => {
        asked.push(request);
        return answer;
      };
    // The address picks the state: index.html without a query finds a connected frame, while
    // ?uiTest=1 finds none.
    const device = { connected: location.search === "", device: {}, devices: [] };
    const vexilo = {
      openDrawWindow: () => Promise.reject(new Error("no window")),
      // The promise never settles, so the page stays as it was when it asked to close. The outcome
      // is noted without a name.
      closeCalibOverlayWindow: (outcome: object) => new Promise(() => asked.push([outcome])),
      onDrawClosed: () => () => {},
      device: {
        list: async () => [],
        getState: async () => device,
        onChanged: (listener: (state: object) => void) => void setTimeout(listener, 0, device),
        onReport() {},
      },
      analysis: { set: noting({ ok: true, session: {} }) },
      calib: { set: noting({ ok: false, error: "not-connected" }) },
    };
    Object.assign(window, { vexilo });
  });
});
afterAll(() => source.close());

const requests = () => expect.poll(() => source.page.evaluate(() => asked));

test("the draw test runs as a layer, paints its tips as it would the whole sheet, and ends the capture", async () => {
  const { page, origin } = source;
  await page.goto(`${origin}/vexilo/index.html`);
  await page.click("[data-tab=advanced]");
  await page.click("[data-adv=analysis]");
  await page.click("#an-read");
  await page.locator("#draw-exit").waitFor();

  await page.mouse.move(50, 50);
  await page.mouse.down();
  // A zigzag from x 70 to 930 with y going through 140, 230 and 50, which stays inside the 300
  // rows of the screenshot.
  for (let step = 1; step < 45; step++) await page.mouse.move(50 + 20 * step, 50 + 90 * (step % 3));
  await page.mouse.up();
  const sheet = () => page.screenshot({ clip: { x: 0, y: 0, width: 1024, height: 300 } });
  const byTips = await sheet();
  await page.keyboard.press("x");
  await page.click(".dialog .primary");
  // Only the smoothing of edges may differ; a stale tip or a gap is ink against paper.
  expect((await difference(page, byTips, await sheet())).worst).toBeLessThan(130);

  await page.keyboard.press("x");
  await page.keyboard.press("Escape");
  // The first Escape only dismisses the dialog that x opened, so no stop is noted yet.
  await requests().toEqual([["start"]]);
  await page.keyboard.press("Escape");
  await requests().toEqual([["start"], ["stop"]]);
});

test("in the UI test the 2-point screen takes screen positions for the missing frame's", async () => {
  const { page, origin } = source;
  await page.goto(`${origin}/vexilo/calib-overlay.html?uiTest=1`);
  await page.locator('[data-step="0"]').waitFor();
  // The points lie at a quarter and three quarters of the 1024 by 696 view. On a scale of 4096
  // that gives the 1024 and 3072 expected below.
  for (const [x, y, next] of [
    [256, 174, '[data-step="1"]'],
    [768, 522, "#cal-yes"],
  ] as const) {
    await page.mouse.move(x, y);
    await page.mouse.down();
    // Awaited with the button still down: the step has to advance during the press, not on
    // release.
    await page.locator(next).waitFor();
    await page.mouse.up();
  }
  await page.click("#cal-yes");
  // Saving comes before closing, and the refused save is passed on as saved: false.
  await expect
    .poll(() => page.evaluate(() => asked.slice(-2)))
    .toEqual([["saveCal2", { leftX: 1024, leftY: 1024, rightX: 3072, rightY: 3072 }], [{ saved: false }]]);
});
