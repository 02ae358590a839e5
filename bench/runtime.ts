/*
 * Measures messages between Electron's main process and two pages: 2000 echo requests one after
 * another from the first page, then 5000 events sent to both windows. Each page keeps its tally in
 * a global `heard`, which is read after the sending and turned into a duration and a count of
 * losses. The listeners have to be in place before the first event goes out. The app is stopped
 * even when a step fails.
 */
import type { Page } from "playwright-core";
import { startRuntimeApp } from "../test/support/runtimeApp.ts";
import type { Figure } from "./document.ts";

const eventCount = 5000;

/** Every request waits for the answer to the one before it. */
const requestTimes = (page: Page) =>
  page.evaluate(async () => {
    const { invoke } = Reflect.get(window, "bridge");
    const times: number[] = [];
    for (let round = 0; round < 2000; round++) {
      const start = performance.now();
      await invoke("echo", { round });
      times.push(performance.now() - start);
    }
    // Sorted, so that index 1000 of the 2000 times is the median and index 1800 the start of the
    // slowest tenth.
    return times.sort((a, b) => a - b);
  });

const countEvents = (page: Page) =>
  page.evaluate(() => {
    const heard = { count: 0, wrong: 0, last: 0 };
    Reflect.set(window, "heard", heard);
    Reflect.get(window, "bridge").on("frame", ({ index }: { index: number }) => {
      // The index is compared with the number heard so far, so one lost event makes the later ones
      // wrong too: without index 3, index 4 arrives at count 3, index 5 at count 4.
      if (index !== heard.count) heard.wrong += 1;
      heard.count += 1;
      // Date.now, since the start is taken in another process, while performance.now counts from
      // each page's own origin.
      heard.last = Date.now();
    });
  });

export async function runtimeFigures(): Promise<Figure[]> {
  const app = await startRuntimeApp();
  try {
    await app.run(async ({ BrowserWindow, ipcMain, page, preload }) => {
      ipcMain.handle("echo", (_event, value) => value);
      for (const name of ["first", "second"]) {
        const window = new BrowserWindow({ webPreferences: { preload, backgroundThrottling: false } });
        await window.loadURL(`${page}?name=${name}`);
      }
    });
    const pages = [await app.page(/name=first/), await app.page(/name=second/)] as const;
    const times = await requestTimes(pages[0]);

    await Promise.all(pages.map(countEvents));
    const start = Date.now();
    await app.run(async ({ BrowserWindow }, eventCount) => {
      const points = Array.from({ length: 6 }, (_, id) => ({ id, x: 0.25, y: 0.5, width: 12, height: 12 }));
      for (let index = 0; index < eventCount; index++) {
        for (const window of BrowserWindow.getAllWindows())
          window.webContents.send("frame", { index, points });
        // Gives the event loop a turn after index 0, 10, 20 and so on, instead of holding the main
        // process for the whole run.
        if (index % 10 === 0) await new Promise((resolve) => setImmediate(resolve));
      }
    }, eventCount);
    const heard = await Promise.all(
      pages.map(async (page) => {
        const whole = (count: number) => Reflect.get(window, "heard").count === count;
        // A timeout is swallowed, so that missing events show up in the figure of losses instead
        // of ending the benchmark.
        await page.waitForFunction(whole, eventCount, { polling: 100, timeout: 20_000 }).catch(() => {});
        return page.evaluate(() => Reflect.get(window, "heard"));
      }),
    );
    // The window that finishes last decides. If it takes 2 s for 5000 events, the figure below is
    // 400 ms for 1,000.
    const seconds = (Math.max(...heard.map(({ last }) => last)) - start) / 1000;
    const lost = heard.reduce((sum, { count, wrong }) => sum + eventCount - count + wrong, 0);
    return [
      {
        name: "a page's request and its answer in the median",
        value: times[1000] ?? 0,
        unit: "ms",
        atMost: 1,
      },
      { name: "the slowest tenth of them takes", value: times[1800] ?? 0, unit: "ms", atMost: 3 },
      { name: "1,000 events to two windows", value: (seconds * 1e6) / eventCount, unit: "ms", atMost: 1000 },
      { name: "events lost or out of order", value: lost, unit: "", atMost: 0 },
    ];
  } finally {
    await app.stop();
  }
}
