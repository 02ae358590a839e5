/*
 * Fills the multi tab with one captioned canvas per listed device and draws a generated signal on
 * it. The grid is rebuilt from state.devices on each connection event, resize and showing of the
 * tab.
 */
import { createColumnState } from "../core/columnState.ts";
import { state } from "../core/state.ts";
import type { Feature } from "../shell/feature.ts";
import { element } from "../ui/dom.ts";
import { type ChartOptions, drawHist } from "./chart.ts";

/**
 * A sine wave with a five-step ramp on top; the values stay within 34 and 130, and phase makes the
 * panes differ.
 */
const seedSeries = (n: number, phase: number): number[] =>
  Array.from({ length: n }, (_, i) => 70 + Math.round(36 * Math.sin(i / 2.4 + phase) + (i % 5) * 6));

/**
 * Starts from a fresh column state, so the previews leave the real test's column alone.
 */
function previewOf(pane: number): ChartOptions {
  const blank = createColumnState();
  const series = { ...blank.series, valueX: seedSeries(20, pane), valueY: seedSeries(14, pane + 2) };
  return { ...blank, series, running: true, xLampNo: 20, yLampNo: 14, zoomLayout: false };
}

/** A pane for each listed device. The host reads one frame at a time, so they show a made-up signal. */
export function joinMulti(): Feature {
  const grid = element("div", { id: "multi-grid" });

  function renderMulti(): void {
    const { devices } = state;
    const canvases = devices.map(() => element("canvas"));
    // Five devices make three columns; an empty list still sets one.
    const columns = devices.length <= 2 ? devices.length : Math.ceil(devices.length / 2);
    grid.style.setProperty("--columns", String(Math.max(1, columns)));
    grid.replaceChildren(
      ...devices.map(({ name }, i) => element("figure", {}, element("figcaption", {}, name), canvases[i]!)),
    );
    // Comes after replaceChildren, so the new canvases are in the grid when they are drawn.
    if (state.tab === "multi") for (const [i, canvas] of canvases.entries()) drawHist(canvas, previewOf(i));
  }

  return {
    tab: { name: "multi", content: [grid] },
    onConnection: renderMulti,
    onResize: renderMulti,
    onTabShown: (tab) => tab === "multi" && renderMulti(),
  };
}
