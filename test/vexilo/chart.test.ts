/*
 * Paints the signal chart on real canvases in a browser page and checks the pixels or the texts
 * that come out. One page is shared by all cases, and each of them adds a canvas of its own. The
 * central check scans a chart pixel by pixel and holds the painted colour against the bar that the
 * pointer lookup finds at the same place, so drawing and geometry can't drift apart unnoticed.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { ChartOptions } from "../../src/renderer/vexilo/signal/chart.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";

let source: SourcePage;
beforeAll(async () => {
  source = await openSourcePage({ width: 1366, height: 768 });
});
afterAll(() => source.close());

/** Paints strong bars with a tip on the third of Y, and compares each pixel with what the pointer would pick there. */
const compare = (fields: Partial<ChartOptions>) =>
  source.page.evaluate(async (fields) => {
    // The function runs in the browser and can't reach this module's imports. The types vanish
    // when it is compiled; the modules themselves are fetched there with load().
    type Chart = typeof import("../../src/renderer/vexilo/signal/chart.ts");
    type Geometry = typeof import("../../src/renderer/vexilo/signal/chartGeometry.ts");
    type State = typeof import("../../src/renderer/vexilo/core/columnState.ts");
    const { drawHist, measureChart } = await load<Chart>("/vexilo/signal/chart.ts");
    const { barAt } = await load<Geometry>("/vexilo/signal/chartGeometry.ts");
    const { createColumnState } = await load<State>("/vexilo/core/columnState.ts");
    // The spreads build on each other, and the fields of a case come last, so that they win over
    // these settings.
    const options: ChartOptions = {
      ...createColumnState(),
      ...{ running: true, zoomLayout: false, power: false, xLampNo: 20, yLampNo: 9, firmwareNum: 4500 },
      ...{ textLampNO: true, selectLed: 3, selectLedCoord: 1, selectLedDir: 1, lampTip: " " },
      ...{ errAdc: 55, obqErrAdc: 60, ...fields },
    };
    // Values climb by 5 from 100: the 20 of X end at 195 and the 9 of Y at 140. Their order lets a
    // limit split the bars at a known number.
    for (const [key, values] of Object.entries(options.series)) {
      values.push(...Array.from({ length: key.includes("X") ? 20 : 9 }, (_, i) => 100 + 5 * i));
    }
    const canvas = document.body.appendChild(document.createElement("canvas"));
    canvas.style.cssText = "width: 1201px; height: 657px";
    drawHist(canvas, options);
    // Measured with the same canvas and options as the drawing, or the two would be compared at
    // different places.
    const { geometry } = measureChart(canvas, options);
    const { data } = canvas.getContext("2d")!.getImageData(0, 0, canvas.width, canvas.height);
    const colorAt = (x: number, y: number) => {
      // Four bytes to a pixel, row after row: on a canvas 1201 wide, pixel 2 of row 1 starts at 4
      // * (1201 + 2) = 4812.
      const at = 4 * (y * canvas.width + x);
      return `${data[at]},${data[at + 1]},${data[at + 2]}`;
    };

    const seen = { missed: 0, beside: 0, red: new Set<string>(), black: new Set<string>() };
    for (let y = 61; y < canvas.height; y++) {
      for (let x = 0; x < canvas.width; x++) {
        const [bar, color] = [barAt(geometry, options, x, y), colorAt(x, y)];
        const name = bar && `${"XY"[bar.coord]}${"FMB"[bar.direction]}${bar.index}`;
        // A bar's colour where the lookup finds no bar: something painted that the pointer would
        // miss.
        if (!name && (color === "25,134,199" || color === "240,64,30")) seen.missed += 1;
        // One column in each step shows the background although the lookup counts it to a bar, so
        // it isn't held against the bar below.
        const isGap = (x - 1) % geometry.step === 0;
        if (name && !isGap && color === "241,248,252") seen.beside += 1;
        if (name && color === "240,64,30") seen.red.add(name);
        // Six dark pixels on top of each other make a filled bar. Thinner dark marks, such as
        // lines, don't pass. Looking at one row per band, 3 above its axis, is enough to find it.
        const isSolid = [0, 1, 2, 3, 4, 5].every((up) => colorAt(x, y - up) === "33,33,33");
        if (name && isSolid && geometry.bands.some(({ axis }) => y === axis - 3)) seen.black.add(name);
      }
    }
    // Sets don't cross over to the test as text, so names are joined. Sorting makes the red ones
    // independent of the order of the scan.
    return { ...seen, red: [...seen.red].sort().join(" "), black: [...seen.black].join(" ") };
  }, fields);

test("a long caption ends before the magnification", async () => {
  const corners = await source.page.evaluate(async () => {
    type Chart = typeof import("../../src/renderer/vexilo/signal/chart.ts");
    type State = typeof import("../../src/renderer/vexilo/core/columnState.ts");
    const { drawHist } = await load<Chart>("/vexilo/signal/chart.ts");
    const { createColumnState } = await load<State>("/vexilo/core/columnState.ts");
    const canvas = document.body.appendChild(document.createElement("canvas"));
    canvas.style.cssText = "width: 1201px; height: 657px";
    // Both captions are drawn on the same canvas, one after the other. The upper right corner, 90
    // by 40 pixels, must come out the same byte for byte, so the 150 characters of the second may
    // not reach into it.
    return ["TF-86", "48+".repeat(50)].map((caption) => {
      drawHist(canvas, { ...createColumnState(), running: true, zoomLayout: false, magnX: "0-1-0", caption });
      return canvas
        .getContext("2d")!
        .getImageData(canvas.width - 90, 0, 90, 40)
        .data.join();
    });
  });
  expect(new Set(corners).size).toBe(1);
});

test.each([
  { lamps: 64, numbers: "10 20 30 40 50 60" },
  { lamps: 320, numbers: "20 40 60 80 100 120 140 160 180 200 220 240 260 280 300 320" },
])("of $lamps lamps so many are numbered as have room", async ({ lamps, numbers }) => {
  const written = await source.page.evaluate(async (xLampNo) => {
    type Chart = typeof import("../../src/renderer/vexilo/signal/chart.ts");
    type State = typeof import("../../src/renderer/vexilo/core/columnState.ts");
    const { drawHist } = await load<Chart>("/vexilo/signal/chart.ts");
    const { createColumnState } = await load<State>("/vexilo/core/columnState.ts");
    const canvas = document.body.appendChild(document.createElement("canvas"));
    canvas.style.cssText = "width: 1201px; height: 657px";
    const context = canvas.getContext("2d")!;
    const texts: { text: string; x: number; end: number }[] = [];
    context.fillText = (text, x) => texts.push({ text, x, end: x + context.measureText(text).width });
    drawHist(canvas, { ...createColumnState(), running: true, zoomLayout: false, viewY: false, xLampNo });
    // What is written before the first text beginning with X doesn't belong to this axis and could
    // hold numbers too.
    const axis = texts.slice(texts.findIndex(({ text }) => text.startsWith("X")));
    const numbers = axis.filter(({ text }) => /^\d+0$/.test(text)).slice(0, -3);
    // Two numbers meet if one ends to the right of where the next begins. The last has no
    // neighbour and is compared with Infinity, which it can't exceed.
    return {
      text: numbers.map(({ text }) => text).join(" "),
      meet: numbers.some(({ end }, i) => end > (numbers[i + 1]?.x ?? Infinity)),
    };
  }, lamps);
  expect(written).toEqual({ text: numbers, meet: false });
});

// The red names fit values below twice the limit. With 55 that is 110, so 100 and 105 are red,
// bars 1 and 2. With 60 it is 120 and takes in bar 4; with 51 it is 102 and leaves just bar 1. The
// selected third bar of Y is painted black instead, which is why YB3 is missing among the red
// ones.
test.each<[string, Partial<ChartOptions>, string, string]>([
  ["two bands", {}, "XM1 XM2 YM1 YM2", "YM3"],
  ["two oblique bands", { direction: 2 }, "XB1 XB2 XB3 XB4 YB1 YB2 YB4", "YB3"],
  ["six bands", { zoomLayout: true, obqErrAdc: 51 }, "XB1 XF1 XM1 XM2 YB1 YF1 YM1 YM2", "YM3"],
])("in %s the pointer picks just what is painted, and weak bars are red", async (_, fields, red, black) => {
  expect(await compare(fields)).toEqual({ missed: 0, beside: 0, red, black });
});
