/*
 * Times live ink, repainting, erasing and PDF export inside a browser page, with functions that
 * the page itself loads from a source module. Several figures are ratios of two runs in the same
 * page, so they depend less on the machine. The export runs while this side keeps clicking, which
 * shows how long the page would leave a user waiting.
 */
import { openSourcePage } from "../test/support/page.ts";
import type { Figure } from "./document.ts";

const inkPage = `/@fs${import.meta.dirname}/inkPage.ts`;

/** Measured in a real page of 1920 by 1080. */
export async function inkFigures(): Promise<Figure[]> {
  const { page, close } = await openSourcePage({ width: 1920, height: 1080 });
  try {
    const ink = await page.evaluate(async (path) => {
      const { percentile, repaint, usual, write } = await load<typeof import("./inkPage.ts")>(path);
      // The times of this run are dropped, so that compiling and first use do not weigh on the
      // empty page measured next.
      await write(1, 2, 0);
      const empty = await write(1, 10, 0);
      const full = await write(1, 10, 3000);
      const six = await write(6, 10, 0);
      // Ten seconds give 600 frame times, of which the first 200 and the last 200 are compared to
      // see whether a growing stroke gets slower.
      return {
        full: usual(full) / usual(empty),
        long: usual(empty.slice(-200)) / usual(empty.slice(0, 200)),
        median: percentile(six, 0.5),
        slow: percentile(six, 0.99),
        ...(await repaint()),
      };
    }, inkPage);

    // Only a handle comes back, so the image data of the slides stays in the page.
    const pages = await page.evaluateHandle(
      async (path) => (await load<typeof import("./inkPage.ts")>(path)).slides(100),
      inkPage,
    );
    // Cleared on failure too, so that the clicking ends and awaiting the export then throws its
    // error.
    let exporting = true;
    const pdf = pages
      .evaluate(
        async (slides, path) => (await load<typeof import("./inkPage.ts")>(path)).exportPdf(slides),
        inkPage,
      )
      .finally(() => {
        exporting = false;
      });
    while (exporting) {
      await page.mouse.click(5, 5);
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    const { click, seconds } = await pdf;
    return [
      {
        name: "live ink on a page of 3,000 strokes, by an empty page",
        value: ink.full,
        unit: "x",
        atMost: 1.2,
      },
      { name: "live ink after 2,000 points, by after 200", value: ink.long, unit: "x", atMost: 1.5 },
      { name: "six pens, a frame's work in the median", value: ink.median, unit: "ms", atMost: 8 },
      { name: "six pens, a frame's work at the 99th percentile", value: ink.slow, unit: "ms", atMost: 16 },
      {
        name: "full repaint of 3,000 strokes, by as many plain lines",
        value: ink.whole / ink.lines,
        unit: "x",
        atMost: 3,
      },
      {
        name: "erasing on 3,000 strokes, by a full repaint",
        value: ink.erase / ink.whole,
        unit: "x",
        atMost: 0.3,
      },
      { name: "longest wait of a click during a PDF of 100 slides", value: click, unit: "ms", atMost: 100 },
      { name: "a PDF of 100 slides", value: seconds, unit: "s", atMost: 60 },
    ];
  } finally {
    await close();
  }
}
