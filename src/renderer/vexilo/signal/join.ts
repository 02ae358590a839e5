/*
 * Builds the signal tab and wires its parts together: the test, the option panel, the lamp tips
 * and the two charts, one in the tab and one for the zoom. They share state.column: the panel and
 * the test change it, and paintHist draws from it. The test reports back through onPass and
 * onRunning, and the returned Feature passes the shell's events on to these parts.
 */
import { api } from "../core/api.ts";
import { hooks } from "../core/hooks.ts";
import { state } from "../core/state.ts";
import type { Feature } from "../shell/feature.ts";
import { showTab } from "../shell/navigation.ts";
import { setCaption } from "../ui/controls.ts";
import { element } from "../ui/dom.ts";
import { drawHist } from "./chart.ts";
import { createLampTips } from "./lampTips.ts";
import { createPanel } from "./panel.ts";
import { isAllView } from "./passes.ts";
import { createSignalTest } from "./signalTest.ts";
import { openZoom } from "./zoom.ts";
import "./signal.css";

function createChartBox(id: string) {
  const canvas = element("canvas", { id });
  const noDevice = element("p", { class: "no-device" });
  return { root: element("div", { class: "chart" }, canvas, noDevice), canvas, noDevice };
}

export function joinSignal(): Feature {
  const { column } = state;
  const [inTab, zoomed] = [createChartBox("hist"), createChartBox("zoom-canvas")];
  let paintPending = false;

  /** Paints the chart that is in view with the next frame; a quick frame answers several passes in that time. */
  function paintHist(): void {
    if (paintPending) return;
    paintPending = true;
    // The chart is chosen when the frame comes, not when it was asked for, so a zoom or tab change
    // in between is respected. With another tab in view and no zoom, nothing is drawn.
    requestAnimationFrame(() => {
      paintPending = false;
      const shown = column.zoom ? zoomed : state.tab === "column" && inTab;
      if (shown) drawHist(shown.canvas, { ...column, zoomLayout: isAllView(column) });
    });
  }

  const tips = createLampTips(column, api.column?.getLedPos, paintHist);
  const test = createSignalTest({
    state,
    link: api.column,
    onPass: paintHist,
    // Reads panel, which is declared further down, so it must not be called before createPanel has
    // returned.
    onRunning(running) {
      if (!running) tips.clearLampTipMode();
      panel.syncColumnOpts();
    },
  });

  async function openDraw(): Promise<void> {
    // Both calls must settle before the hook runs, so drawing doesn't open while the test is still
    // being stopped.
    await Promise.all([test.setDeviceTouchEn(true), test.stopColumnTest()]);
    hooks.call("openDraw");
  }
  // An arrow function, because panel doesn't exist yet here; its members are read when the zoom
  // opens.
  const zoom = (): void =>
    openZoom(test, {
      chart: zoomed.root,
      openDraw,
      refresh: panel.syncColumnOpts,
      onLeft: tips.clearSelection,
    });
  const panel = createPanel(test, { openZoom: zoom, openDraw, paintHist });

  tips.bindLampTip(inTab.canvas);
  tips.bindLampTip(zoomed.canvas);
  inTab.canvas.addEventListener("dblclick", ({ button }) => button === 0 && column.running && zoom());

  const inView = (action: () => unknown) => () => {
    showTab("column");
    action();
  };

  return {
    tab: { name: "column", content: [panel.root, inTab.root] },
    shortcuts: {
      D: inView(test.startColumnTest),
      S: inView(test.stopColumnTest),
      G: () => panel.toggleFlag("touch"),
      // Works only with state.more, as the panel hides this checkbox otherwise.
      H: () => state.more && panel.toggleFlag("fluctuate"),
    },
    testHardware: inView(test.startColumnTest),
    onFrameChanged: () => void test.leaveFrame(),
    onConnection(connected) {
      for (const { noDevice } of [inTab, zoomed]) {
        setCaption(noDevice, "vexilo.conn.off");
        noDevice.hidden = connected;
      }
      panel.syncColumnOpts();
    },
    onLanguage: test.translateCaption,
    onEngineering: panel.leaveAdvancedColumnOptions,
    // The zoom can still be open behind the drawing, whose opening stopped the test; in that case
    // the test starts again.
    onDrawClosed: () => column.zoom && void test.startColumnTest(),
    onTabShown: paintHist,
    onResize: paintHist,
  };
}
