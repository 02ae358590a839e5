// The options and buttons beside the signal tab's chart.

import { type Direction, EDIR_B, EDIR_F, EDIR_M } from "../core/columnState.ts";
import { state } from "../core/state.ts";
import { button, type Caption, optionButton, setCaption } from "../ui/controls.ts";
import { element, place } from "../ui/dom.ts";
import type { SignalTest } from "./signalTest.ts";

interface PanelActions {
  openZoom(): void;
  openDraw(): void;
  paintHist(): void;
}

/**
 * The keys are also the names of the boolean column fields that toggleFlag flips, and their order
 * is the order of the rows.
 */
const flags = {
  touch: "vexilo.adv.touch_onoff",
  power: "vexilo.column.power",
  value: { fixed: "Value" },
  standard: { fixed: "Standard" },
  showAll: { fixed: "ShowAll" },
  fluctuate: { fixed: "Fluctuate" },
  ledOn: { fixed: "LED_ON" },
} satisfies Record<string, Caption>;
type Flag = keyof typeof flags;
/**
 * These two are first in flags, so hiding the others leaves no gap between the rows.
 */
const everydayFlags: Flag[] = ["touch", "power"];

const directionCaptions: Record<Direction, Caption> = {
  [EDIR_F]: { fixed: "TF" },
  [EDIR_M]: "vexilo.column.forward",
  [EDIR_B]: { fixed: "TB" },
};
/**
 * Repeated clicks go from EDIR_M to EDIR_B, then EDIR_F, and back to EDIR_M.
 */
const nextDirection = { [EDIR_M]: EDIR_B, [EDIR_B]: EDIR_F, [EDIR_F]: EDIR_M } as const;

/**
 * Row 2 of the buttons gives calc(var(--col-btn-top) + 2 * var(--col-btn-step)), so the style
 * sheet alone decides on the distances.
 */
const stepsDown = (top: string, step: string, count: number) => `calc(var(${top}) + ${count} * var(${step}))`;
const placeOption = (root: HTMLElement, top: string, row: number) =>
  place(root, "--col-opt-l", stepsDown(top, "--col-item-step", row), "--col-opt-w", "--col-opt-h");
const divider = (y: string) =>
  place(
    element("div", { class: "rule" }),
    "--col-div-pad",
    y,
    "calc(var(--col-div-x) - 2 * var(--col-div-pad))",
  );

export function createPanel(test: SignalTest, { openZoom, openDraw, paintHist }: PanelActions) {
  const { column } = state;

  function chooseScan(scan: typeof column.scan): void {
    // Must be read before column.scan is overwritten: the direction steps on only if the middle
    // scan was already chosen. The first click on it, and a change to "all", go back to EDIR_M.
    const steps = state.more && scan === "middle" && column.scan === "middle";
    column.direction = steps ? nextDirection[column.direction] : EDIR_M;
    column.scan = scan;
    syncColumnOpts();
  }

  // The flag is flipped first, since the calls below send its new value. Power, value, standard
  // and fluctuate need no call, because each pass reads them afresh from the column.
  function toggleFlag(flag: Flag): void {
    column[flag] = !column[flag];
    syncColumnOpts();
    if (flag === "touch") void test.setDeviceTouchEn(column.touch);
    if (flag === "ledOn") void test.setDeviceLedOnOff(column.ledOn);
    if (flag === "showAll") void test.restartForShowAll();
  }

  async function toggleAuto(): Promise<void> {
    // The automatic check needs a running test; if the start answers false, auto stays as it was.
    if (!column.running && !(await test.startColumnTest())) return;
    column.auto = !column.auto;
    // Runs on switching off as well as on switching on.
    void test.initPower();
    syncColumnOpts();
  }

  const middle = optionButton("radio", "vexilo.column.forward", () => chooseScan("middle"), {
    id: "btn-scan-middle",
  });
  const all = optionButton("radio", "vexilo.column.global", () => chooseScan("all"), { id: "btn-scan-all" });
  // Each entry keeps its flag beside the controls, so syncColumnOpts can find the column field for
  // it.
  const checks = (Object.keys(flags) as Flag[]).map((flag) => ({
    flag,
    ...optionButton("checkbox", flags[flag], () => toggleFlag(flag), { "data-flag": flag }),
  }));

  // A name such as "start" becomes the id btn-col-start; the data attribute marks the buttons that
  // depend on a device.
  const deviceButton = (name: string, caption: Caption, onClick: () => unknown) =>
    button(caption, onClick, { id: `btn-col-${name}`, "data-needs-device": true });
  const start = deviceButton("start", "vexilo.common.start", () => void test.startColumnTest());
  const auto = deviceButton("auto", "vexilo.adv.auto_check", toggleAuto);
  const buttons = [
    button("vexilo.home.draw_test", openDraw, { id: "btn-col-draw" }),
    deviceButton("init", "vexilo.common.init", test.initPower),
    start,
    deviceButton("full", "vexilo.column.fullscreen", () => test.startColumnTest().then(openZoom)),
    auto,
    deviceButton("stop", "vexilo.common.stop", () => void test.stopColumnTest()),
  ];

  // Brings the controls in line with column and state, and then the chart. chooseScan, toggleFlag
  // and toggleAuto change the state first and call this afterwards, so a click and a shortcut key
  // end in the same picture.
  function syncColumnOpts(): void {
    middle.setChecked(column.scan === "middle");
    all.setChecked(column.scan === "all");
    // The middle radio's caption names the current direction, so it changes as the clicks step on.
    setCaption(middle.text, directionCaptions[column.direction]);
    for (const { flag, root, setChecked } of checks) {
      setChecked(column[flag]);
      root.hidden = !state.more && !everydayFlags.includes(flag);
    }
    // A running test can't be started a second time from here, nor one without a connection.
    start.disabled = column.running || !state.connected;
    auto.classList.toggle("on", column.auto);
    auto.setAttribute("aria-pressed", String(column.auto));
    paintHist();
  }

  // The index in each list is the row, so the order of flags and buttons sets their places on
  // screen.
  const root = element(
    "div",
    { id: "col-side" },
    ...[middle, all].map((radio, row) => placeOption(radio.root, "--col-radio-top", row)),
    divider("--col-div-y1"),
    ...checks.map((check, row) => placeOption(check.root, "--col-check-top", row)),
    divider("--col-div-y2"),
    ...buttons.map((each, row) =>
      place(each, "--col-btn-l", stepsDown("--col-btn-top", "--col-btn-step", row)),
    ),
    place(element("div", { class: "rule upright" }), "--col-div-x", 0),
  );

  return {
    root,
    syncColumnOpts,
    toggleFlag,
    // Other directions are stepped to only with state.more, so leaving puts EDIR_M back before it
    // stops the test.
    leaveAdvancedColumnOptions(): void {
      column.direction = EDIR_M;
      void test.stopColumnTest();
    },
  };
}
