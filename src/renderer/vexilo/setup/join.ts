/*
 * Builds the setup page: a fixed stack of rows with a rule under each, and one reading that fills
 * them. Showing the page, or connecting a frame while it is open, starts the reading, whose answer
 * goes to each row's `apply`. Rows that send values read off the page get `reading.done`, to wait
 * for that first.
 */
import type { AdvancedPage } from "../advanced/join.ts";
import { api } from "../core/api.ts";
import { state } from "../core/state.ts";
import { t } from "../core/texts.ts";
import { createReading } from "../device/reading.ts";
import { label } from "../ui/controls.ts";
import { element, place } from "../ui/dom.ts";
import { alertBox } from "../ui/layers.ts";
import { interconnectRow, usbIdRow } from "./identityRows.ts";
import { inRow, type SetupRow } from "./row.ts";
import {
  advancedTouchRow,
  blackBorderRow,
  rotationRow,
  touchModeRow,
  uartRow,
  widthRow,
} from "./touchRows.ts";
import "./setup.css";

function mountRow({ title, controls }: SetupRow, index: number): HTMLElement {
  const caption = inRow(label(title, { class: "title" }), "--su-lab-x", "--su-lab-w");
  const root = element("div", { class: "setup-row" }, caption, ...controls);
  root.style.setProperty("--su-y", `var(--su-y${index})`);
  return root;
}

const ruleBelow = (index: number) =>
  place(element("div", { class: "rule" }), 0, `calc(${index + 1} * var(--su-interval))`, "--su-div-w");

export function joinSetup(): AdvancedPage {
  // The rows need `reading.done`, so the reading is made before them. The callback touches `rows`
  // only after an await, when the declaration below has run.
  const reading = createReading(async (isEntered) => {
    if (!api.setup) return void alertBox(t("vexilo.adv.device_iface"));
    const setup = await api.setup.get().catch(() => null);
    // A rejected call gives null and "read_fail", an answer without ok "need_config". Either way
    // the rows stay as they were.
    if (!setup?.ok) return void alertBox(t(setup ? "vexilo.setup.need_config" : "vexilo.adv.read_fail"));
    for (const { root, apply, isOffered } of rows) {
      apply(setup, isEntered);
      // Only an explicit false hides a row; without `isOffered` the result is undefined and the
      // row stays.
      root.hidden = isOffered?.(setup) === false;
    }
  });

  const rows = [
    rotationRow(),
    touchModeRow(reading.done),
    advancedTouchRow(),
    uartRow(),
    widthRow(reading.done),
    usbIdRow(reading.done),
    interconnectRow(reading.done),
    blackBorderRow(),
  ].map((row, index) => ({ ...row, root: mountRow(row, index) }));

  return {
    page: { name: "setup", content: rows.flatMap(({ root }, index) => [root, ruleBelow(index)]) },
    onAdvShown(page) {
      if (page === "setup") reading.start();
    },
    onFrameChanged(connected) {
      // Frames are connected on another tab, and coming back from there doesn't show the page anew.
      if (connected && state.adv === "setup") reading.start();
    },
  };
}
