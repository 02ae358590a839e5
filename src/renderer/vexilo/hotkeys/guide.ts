// Leads through the calibration of the keys. The frame takes the touches itself; the guide only counts them.

import { BLUE, LINE, RED } from "../core/palette.ts";
import { state } from "../core/state.ts";
import { t } from "../core/texts.ts";
import { createStage, isOnButton, type StageSize, stageButtons } from "../stage/stage.ts";
import { button } from "../ui/controls.ts";
import { pushLayer } from "../ui/layers.ts";
import {
  buildHotkeyCalPlan,
  buildSingleKeyPlan,
  type HotkeyCalKey,
  type HotkeyCalPlan,
  overlayBtnMetrics,
} from "./guidePlan.ts";
import { request } from "./request.ts";

const RGB_KEY_BORDER = LINE;
const RGB_INK = "#000";
const RGB_DOT = BLUE;
const RGB_TIP = RED;
const face = '"KaiTi", "Kaiti SC", "STKaiti", "楷体", "Noto Serif CJK SC", serif';
const pulseMs = 80;
/**
 * The tick modulo this number is added to the dot's radius, so the dot grows by 0 to 7 px and then
 * snaps back, once every 8 * 80 = 640 ms.
 */
const pulseSteps = 8;

function paintKey(
  surface: CanvasRenderingContext2D,
  { index, left, top, right, bottom }: HotkeyCalKey,
): void {
  surface.fillStyle = "#fff";
  surface.fillRect(left, top, right - left, bottom - top);
  surface.strokeStyle = RGB_KEY_BORDER;
  // Half a pixel inwards, so that a line one pixel wide covers whole pixels inside the key instead
  // of blurring over two. A key from 10 to 110 gets its line from 10.5 to 109.5.
  surface.strokeRect(left + 0.5, top + 0.5, right - left - 1, bottom - top - 1);
  surface.fillStyle = RGB_INK;
  // Numbered from 1 on each side, as in the tips.
  surface.fillText(String(index + 1), (left + right) / 2, (top + bottom) / 2);
}

/** `stepIndex` is null once the guide is finished. */
function paintHotkeyCal(
  surface: CanvasRenderingContext2D,
  { width, height }: StageSize,
  { keys, steps, pulseR }: HotkeyCalPlan,
  stepIndex: number | null,
  growth: number,
): void {
  surface.font = `${overlayBtnMetrics(height).fontH}px ${face}`;
  surface.textAlign = "center";
  surface.textBaseline = "middle";
  for (const key of keys) paintKey(surface, key);

  // Undefined in two cases: the guide is finished, or the plan has no steps because there are no
  // keys. The text chosen below tells them apart by stepIndex.
  const step = stepIndex === null ? undefined : steps[stepIndex];
  if (step) {
    surface.fillStyle = RGB_DOT;
    surface.beginPath();
    surface.arc(step.x, step.y, pulseR + growth, 0, 2 * Math.PI);
    surface.fill();
  }

  const withoutStep = stepIndex === null ? "vexilo.hk.cal_done" : "vexilo.hk.need_counts";
  surface.fillStyle = RGB_TIP;
  surface.textBaseline = "top";
  surface.direction = document.dir === "rtl" ? "rtl" : "ltr";
  // The last argument squeezes a long translation into the width of the stage instead of letting
  // it run over the edges.
  surface.fillText(step ? t(step.tip, step.number) : t(withoutStep), width / 2, height / 4, width);
  // The guide covers the window's own sign of this.
  if (!state.connected) surface.fillText(t("vexilo.conn.off"), width / 2, (height * 2) / 3, width);
}

/** With `singleIndex`, a key's number in the frame, only that key is calibrated. */
export function openHotkeyCal({ singleIndex }: { singleIndex?: number } = {}): void {
  // Counts and mode are read once, at opening, so the plan keeps its number of steps for as long
  // as the guide is open.
  const { mode, left, right, up, down } = state.hk;
  const counts = { left, right, up, down };
  // Stands in until the stage has called `layout` with a size, so that painting always finds a
  // plan.
  let plan: HotkeyCalPlan = { steps: [], keys: [], pulseR: 0 };
  let stepIndex: number | null = 0;

  function goTo(index: number | null): void {
    stepIndex = index;
    // Reset may come from a finished guide whose ticks were stopped, so every move starts them
    // again; only the end stops them.
    stage.restartTicks();
    if (index === null) stage.stopTicks();
  }

  // `layer` and `stage` are declared further down. That works because these functions run only on
  // a click, when both exist.
  const buttons = stageButtons(
    button("vexilo.common.exit", () => layer.close()),
    button("vexilo.common.reset", () => goTo(0)),
  );

  function layout({ width, height }: StageSize): void {
    // Positions depend on the size, but the number and order of steps don't, so stepIndex stays
    // valid when a resize builds the plan anew.
    plan =
      singleIndex === undefined
        ? buildHotkeyCalPlan(counts, mode, width, height)
        : buildSingleKeyPlan(counts, singleIndex, width, height);
    // The same measures set the font of the painted text, so buttons and text grow together.
    const { fontH, btnW, btnH, gap } = overlayBtnMetrics(height);
    const lengths = { "font-h": fontH, "overlay-btn-w": btnW, "overlay-btn-h": btnH, "overlay-btn-gap": gap };
    for (const [name, px] of Object.entries(lengths)) buttons.style.setProperty(`--${name}`, `${px}px`);
  }

  const stage = createStage(
    {
      layout,
      paint: (surface, size, tick) => paintHotkeyCal(surface, size, plan, stepIndex, tick % pulseSteps),
      tickMs: pulseMs,
    },
    buttons,
  );
  stage.element.id = "hk-guide";
  stage.element.addEventListener("click", (event) => {
    // A click on Exit or Reset bubbles up to here as well and must not count as a touch. After the
    // end, clicks do nothing until Reset. With 4 steps, the click at index 3 finishes the guide.
    if (stepIndex !== null && !isOnButton(event))
      goTo(stepIndex + 1 < plan.steps.length ? stepIndex + 1 : null);
  });
  // Also raised after a change of language.
  window.addEventListener("vexilo-connection", stage.repaint);

  void request("setCal", { value: true });
  const layer = pushLayer({
    full: true,
    coverTaskbar: true,
    content: [stage.element],
    // Undoes what opening did: the frame is told that calibration is over, and the listener on the
    // window, which outlives the layer, is taken off so that it no longer repaints a disposed
    // stage. Removing it needs the same function that was added.
    onClose() {
      stage.dispose();
      window.removeEventListener("vexilo-connection", stage.repaint);
      void request("setCal", { value: false });
    },
  });
}
