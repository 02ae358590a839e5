/*
 * Times drawHist in a real page on a canvas laid out at 1694 x 1080 and reports the median of 200
 * passes. The modules are loaded inside the page, and only their types are used out here. Each
 * pass fills the series, waits for an animation frame and then times the drawing together with the
 * reading of a pixel.
 */
import { openSourcePage } from "../test/support/page.ts";
import type { Figure } from "./document.ts";

type Chart = typeof import("../src/renderer/vexilo/signal/chart.ts");
type ColumnState = typeof import("../src/renderer/vexilo/core/columnState.ts");

/** The test tool's full-screen chart of a large frame, with values and both gains of every lamp. */
export async function signalChartFigures(): Promise<Figure[]> {
  const { page, close } = await openSourcePage({ width: 1920, height: 1080 });
  try {
    const times = await page.evaluate(async () => {
      const { drawHist } = await load<Chart>("/vexilo/signal/chart.ts");
      const { createColumnState } = await load<ColumnState>("/vexilo/core/columnState.ts");
      const frame = { xLampNo: 320, yLampNo: 180, autoRAgc: true, errAdc: 30, obqErrAdc: 25 };
      const options = { ...createColumnState(), ...frame, running: true, zoomLayout: true, caption: "TF-86" };
      const canvas = document.body.appendChild(document.createElement("canvas"));
      canvas.style.cssText = "width: 1694px; height: 1080px";
      const taken: number[] = [];
      for (let pass = 0; pass < 200; pass++) {
        for (const [key, values] of Object.entries(options.series)) {
          const length = key.includes("X") ? frame.xLampNo : frame.yLampNo;
          // Replaces the values in place, so the options keep their arrays. Values lie between 40
          // and 239 and change with each pass: index 1 holds 77 in pass 0 and 88 in pass 1.
          values.splice(0, length, ...Array.from({ length }, (_, i) => 40 + ((37 * i + 11 * pass) % 200)));
        }
        // Each drawing starts in a fresh frame, and neither this wait nor the filling counts
        // towards its time.
        await new Promise(requestAnimationFrame);
        const start = performance.now();
        drawHist(canvas, options);
        // Reading a pixel makes the browser carry out what it has only noted.
        canvas.getContext("2d")!.getImageData(0, 0, 1, 1);
        taken.push(performance.now() - start);
      }
      return taken.sort((a, b) => a - b);
    });
    return [
      { name: "six bands of 320 and 180 lamps in the median", value: times[100]!, unit: "ms", atMost: 8 },
    ];
  } finally {
    await close();
  }
}
