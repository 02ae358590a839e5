import { state } from "../core/state.ts";
import { button } from "../ui/controls.ts";
import { element } from "../ui/dom.ts";
import { pushLayer } from "../ui/layers.ts";
import type { SignalTest } from "./signalTest.ts";

interface ZoomParts {
  chart: HTMLElement;
  openDraw(): void;
  /** The state has changed. */
  refresh(): void;
  /** The chart goes from under the pointer, which it isn't told. */
  onLeft(): void;
}

/** The chart over the whole window, always with its six bands. */
export function openZoom(test: SignalTest, { chart, openDraw, refresh, onLeft }: ZoomParts): void {
  const { column } = state;
  if (column.zoom) return;
  const goesOnAfterwards = column.running || column.scan === "all";

  function autoDetect(): void {
    column.auto = true;
    void test.initPower();
    refresh();
  }

  const buttons = element(
    "div",
    { class: "zoom-buttons" },
    button("vexilo.zoom.draw", openDraw, { id: "zoom-draw" }),
    button("vexilo.zoom.init", test.initPower, { id: "zoom-init" }),
    button("vexilo.zoom.auto", autoDetect, { id: "zoom-auto" }),
    button("vexilo.zoom.exit", () => layer.close(), { id: "zoom-exit" }),
  );
  const layer = pushLayer({
    full: true,
    content: [element("div", { class: "zoom", dir: "ltr" }, chart, buttons)],
    onClose() {
      column.zoom = false;
      onLeft();
      if (goesOnAfterwards) void test.startColumnTest();
      refresh();
    },
  });
  column.zoom = true;
  void test.restart();
}
