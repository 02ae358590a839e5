// The calibration page of the advanced tab.

import type { CalArea, CalData, CalModeKey, CalTexts } from "../../../shared/vexilo/calibration.ts";
import type { AdvancedPage } from "../advanced/join.ts";
import { api } from "../core/api.ts";
import { state } from "../core/state.ts";
import type { TextKey } from "../core/texts.ts";
import { button, label, optionButton, setCaption } from "../ui/controls.ts";
import { element, type Length, place } from "../ui/dom.ts";
import { callSet, isCalibUiTest } from "./actions.ts";
import { openArea } from "./areaDialog.ts";
import { openCalibInOverlayWindow } from "./handOff.ts";
import "./page.css";

type CalMode = typeof state.calMode;

const TABS: readonly [CalMode, TextKey][] = [
  ["2", "vexilo.cal.pt2"],
  ["4", "vexilo.cal.pt4"],
  ["9", "vexilo.cal.pt9"],
  ["trim", "vexilo.cal.trim"],
];
/**
 * Empties all three lines; the first then falls back to the device's model.
 */
const NO_DATA: CalTexts = { name: "", line1: "", line2: "" };

/** Trimming works on the 2-point data. */
const firmwareMode = (): { modeKey: CalModeKey } => ({
  modeKey: state.calMode === "trim" ? "2" : state.calMode,
});

/**
 * What the page shows lives in the shared state: the handlers write there and syncCalMode paints
 * from it. Answers from the host arrive later, so a handler that waits must allow for a tab or
 * checkbox that has changed in the meantime.
 */
export function joinCalibration(): AdvancedPage {
  // Uses controls that are declared further down, so it may run only once they are all built;
  // onStart and the handlers come after that.
  function syncCalMode(): void {
    for (const { mode, root } of tabs) {
      root.classList.toggle("on", mode === state.calMode);
      root.setAttribute("aria-selected", String(mode === state.calMode));
    }
    win10.root.hidden = state.calMode !== "4" && state.calMode !== "9";
    win10.setChecked(state.win10);
    area.hidden = !state.areaCal;
    // An empty name counts as missing, so the model or the dash takes its place. The order matches
    // the ids in values.
    const texts = [state.calDevName || state.device.model || "—", state.calData, state.calData2];
    for (const [line, text] of texts.entries()) setCaption(values[line]!, { fixed: text });
  }

  // Without a text it clears the message.
  const tell = (text?: TextKey) => setCaption(message, text ?? { fixed: "" });

  // Replaces data and message together: without a failure, an older message disappears.
  function applyData({ name, line1, line2 }: CalTexts, failure?: TextKey): void {
    Object.assign(state, { calDevName: name, calData: line1, calData2: line2 });
    tell(failure);
    syncCalMode();
  }

  // An answer can be ok and still carry no valid data; its texts are shown then, along with the
  // failure.
  const applyRead = (data: CalData) => applyData(data, data.dataOk ? undefined : "vexilo.cal.get_fail");

  async function refreshCalib(): Promise<void> {
    if (!api.calib) return tell("vexilo.adv.device_iface");
    tell();
    // Kept from before the wait to be compared afterwards. If "4" was chosen at the call and "9"
    // is by the time of the answer, the answer's modeKey is dropped.
    const { calMode, win10 } = state;
    const page = await api.calib.get().catch(() => undefined);
    if (!page?.ok) return applyData(NO_DATA, "vexilo.common.please_connect");
    // What was chosen meanwhile stands, and the frame gets it next.
    if (state.calMode === calMode) state.calMode = page.modeKey;
    // The state is filled before applyRead, whose syncCalMode then paints tabs, checkbox and area
    // button in one go.
    if (state.win10 === win10) state.win10 = page.win10;
    state.areaCal = page.areaSupported;
    // An answer without an area keeps the one known so far, which openArea shows as its initial
    // values.
    state.calArea = page.area ?? state.calArea;
    applyRead(page);
  }

  /** What was shown before the window opened may no longer be the frame's data. */
  async function readAgain(): Promise<void> {
    const reply = await callSet("refreshData", firmwareMode());
    // callSet turns a missing answer into a reply without an error, which gives "get_fail" here; a
    // reply that names an error asks to connect.
    if (reply.ok) applyData(reply);
    else applyData(NO_DATA, reply.error ? "vexilo.common.please_connect" : "vexilo.cal.get_fail");
  }

  async function openCalScreen(): Promise<void> {
    if (!state.connected && !isCalibUiTest()) return tell("vexilo.common.please_connect");
    // When the window didn't open, the data on the page stand and nothing is read.
    if (!(await openCalibInOverlayWindow(state.calMode))) return;
    // Leaves "trim" for "2", whose data it worked on; the other modes stay. readAgain paints the
    // change.
    state.calMode = firmwareMode().modeKey;
    await readAgain();
  }

  // The tab changes at once and the data follow with the reply. Choosing "trim" sends "2" to the
  // host and goes straight on to the calibration window, unless the reply fails.
  async function selectMode(mode: CalMode): Promise<void> {
    state.calMode = mode;
    syncCalMode();
    tell();
    const reply = await callSet("mode", firmwareMode());
    if (!reply.ok) return applyData(NO_DATA, "vexilo.common.please_connect");
    applyRead(reply);
    // The mode is checked again because another tab may have been chosen during the wait; the
    // window must not open for a tab that was left.
    if (mode === "trim" && state.calMode === "trim") await openCalScreen();
  }

  // Shows the new value before the host has answered and takes it back if the host refuses. Hence
  // syncCalMode runs twice.
  async function switchWin10(): Promise<void> {
    const value = !state.win10;
    state.win10 = value;
    syncCalMode();
    const { ok } = await callSet("win10", { value });
    if (!ok) state.win10 = !value;
    tell(ok ? undefined : "vexilo.common.please_connect");
    syncCalMode();
  }

  async function setArea(entered: CalArea): Promise<void> {
    const { ok } = await callSet("setArea", entered);
    // Only an accepted area is remembered, so after a failure the dialog opens with the former
    // one.
    if (ok) state.calArea = entered;
    tell(ok ? undefined : "vexilo.cal.area_fail");
  }

  // After a failure the old data stay on the page, with only the message added.
  async function reset(): Promise<void> {
    const reply = await callSet("reset", firmwareMode());
    if (reply.ok) applyRead(reply);
    else tell("vexilo.cal.reset_fail");
  }

  const tabs = TABS.map(([mode, caption]) => ({
    mode,
    root: button(caption, () => void selectMode(mode), {
      id: `cal-tab-${mode}`,
      class: "cal-tab",
      role: "tab",
    }),
  }));
  const values = ["cal-dev", "cal-data", "cal-data2"].map((id) =>
    label({ fixed: "" }, { id, class: "cal-value" }),
  );
  const win10 = optionButton("checkbox", { fixed: "Win10/11" }, switchWin10, { id: "cal-win10" });
  const message = label({ fixed: "" }, { id: "cal-err", class: "error", role: "status" });
  const command = (id: string, caption: TextKey, onClick: () => unknown, x: Length, y: Length) =>
    place(button(caption, onClick, { id, "data-needs-device": true }), x, y);
  const area = command(
    "cal-area",
    "vexilo.cal.area",
    () => openArea(setArea, state.calArea),
    "--cal-area-x",
    "--cal-row-y",
  );
  const calibrate = command("cal-go", "vexilo.common.calibrate", openCalScreen, "--cal-go-x", "--cal-row-y");
  calibrate.classList.add("primary");
  // There is no file format for pressure data yet.
  const exportPressure = button("vexilo.common.export", () => {}, {
    id: "cal-pressure-export",
    disabled: true,
  });
  const tabRow = element("div", { class: "cal-tabs", role: "tablist" }, ...tabs.map(({ root }) => root));

  const content = [
    element("div", { class: "cal-header" }),
    place(tabRow, "--cal-tab-x", "--cal-tab-y"),
    place(label("vexilo.adv.touch_cal"), "--cal-title-x", "--cal-title-y", 152, 28),
    place(element("div", { class: "rule" }), "--cal-deco-hx", "--cal-deco-hy", "--cal-deco-hw"),
    place(
      element("div", { class: "rule upright" }),
      "--cal-deco-vx",
      "--cal-deco-vy",
      "1px",
      "--cal-deco-vh",
    ),
    place(values[0]!, "--cal-val-x", "--cal-val0-y", "--cal-val-w", "--cal-val-h"),
    place(values[1]!, "--cal-val-x", "--cal-val1-y", "--cal-val-w", "--cal-val-h"),
    place(values[2]!, "--cal-val-x", "--cal-val2-y", "--cal-val2-w", "--cal-val-h"),
    place(win10.root, "--cal-win-x", "--cal-win-y", "--cal-win-w", "--cal-win-h"),
    area,
    calibrate,
    command("cal-reset", "vexilo.common.reset_cal", reset, "--cal-reset-x", "--cal-row-y"),
    place(message, "--cal-title-x", 376, 780, 48),
    element("div", { class: "rule cal-separator" }),
    place(label("vexilo.cal.pressure"), "--cal-title-x", "--cal-press-title-y", 190, 24),
    command(
      "cal-pressure",
      "vexilo.adv.config_pressure",
      () => openCalibInOverlayWindow("pressure"),
      "--cal-press-x",
      "--cal-press-y",
    ),
    place(exportPressure, "--cal-press-ex-x", "--cal-press-y"),
  ];

  return {
    page: { name: "calib", content },

    onAdvShown(page) {
      if (page === "calib") void refreshCalib();
    },

    onStart: syncCalMode,

    onFrameChanged(connected) {
      // Empties the lines first, so that the former frame's data aren't shown while the new one is
      // read.
      applyData(NO_DATA);
      // Frames are connected on another tab, and coming back from there doesn't show the page anew.
      if (connected && state.adv === "calib") void refreshCalib();
    },
  };
}
