import type { CalArea, CalModeKey } from "../../../shared/vexilo/calibration.ts";
import type { DeviceEntry, DeviceInfo } from "../../../shared/vexilo/device.ts";
import type { KeySlot } from "../../../shared/vexilo/hotkeys.ts";
import { createColumnState } from "./columnState.ts";
import { RED } from "./palette.ts";

export type TabName = "home" | "column" | "hotkey" | "advanced" | "pen" | "multi";
export type AdvName = "firmware" | "calib" | "setup" | "analysis";
export type HotkeyMode = "equal-space" | "equal-size" | "silk";

/** Each window has its own. It tells nobody of changes: who changes a field refreshes what shows it. */
export const state = {
  tab: "home" as TabName,
  adv: "firmware" as AdvName,

  connected: false,
  /** Empty while none is connected. */
  device: {} as Partial<DeviceInfo>,
  devices: [] as DeviceEntry[],
  showFactory: false,
  showPen: false,
  /** Engineering mode. */
  more: false,

  calMode: "2" as CalModeKey | "trim",
  win10: false,
  calData: "",
  calData2: "",
  calDevName: "",
  /** The frame knows a calibration area. */
  areaCal: false,
  calArea: null as CalArea | null,

  column: createColumnState(),

  hk: {
    left: 0,
    right: 0,
    down: 0,
    up: 0,
    mode: "equal-space" as HotkeyMode,
    combos: [] as KeySlot[][],
    actionIds: [] as number[],
    actionIdSupported: false,
    showModes: true,
    /** The key being pressed on the frame; -1 for none. */
    activeIndex: -1,
  },

  /** True for a pen that is down. */
  pens: [false, false, false, false, false, false],
  firm: { path: "", progress: 0 },
  /** What the frame printed while `running`; `onLine` is told of each new line. */
  usb: { lines: [] as string[], running: false, onLine: null as (() => void) | null },
  draw: { color: RED as string, width: 3, grid: 40, gridOn: true },
};
