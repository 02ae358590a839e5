import type { Outcome } from "./outcome.ts";

/** How many points a calibration takes. */
export type CalModeKey = "2" | "4" | "9";

/** The display inside the frame, in millimetres: its size, and its top left corner from the frame's. */
export interface CalArea {
  width: number;
  height: number;
  shiftX: number;
  shiftY: number;
}

/** Top left and bottom right, in the frame's touch units from 0 to 4096. */
export interface CalData2 {
  leftX: number;
  leftY: number;
  rightX: number;
  rightY: number;
}

export interface CalPoint {
  x: number;
  y: number;
}

/** The calibration data as it is shown; all empty when it could not be read. */
export interface CalTexts {
  /** The lamp counts, as "64-36". */
  name: string;
  /** As "200-200-E00-E00", or the first four points as "(80,80)(F80,80)…". */
  line1: string;
  /** The last five of nine points. */
  line2: string;
}

export interface CalData extends CalTexts {
  dataOk: boolean;
}

export type DeviceCalPage = Outcome<
  CalData & { modeKey: CalModeKey; win10: boolean; areaSupported: boolean; area: CalArea | null },
  "no-device"
>;

export interface PressureCell {
  /** Column 0 to 16 and row 0 to 9. */
  i: number;
  j: number;
  value: number;
  ok: boolean;
  /** For the page to mark what it has written; false from the frame. */
  cal: boolean;
}

/** What `calib.set(action, payload)` takes and answers. What is sent holds until the power goes; what is saved stays. */
export type CalibActions = {
  mode(payload?: { modeKey?: CalModeKey }): Outcome<CalData & { modeKey: CalModeKey }, "no-device">;
  reset(payload?: { modeKey?: CalModeKey }): Outcome<CalData, "reset-fail">;
  win10(payload: { value: boolean }): Outcome;
  getArea(): Outcome<CalArea>;
  setArea(payload: CalArea): Outcome;
  refreshData(payload?: { modeKey?: CalModeKey }): Outcome<CalTexts>;
  getRaw2(): Outcome<CalData2>;
  sendCal2(payload: CalData2): Outcome;
  saveCal2(payload: CalData2): Outcome;
  sendCal4(payload: { pts: readonly CalPoint[] }): Outcome;
  sendCal9(payload: { pts: readonly CalPoint[] }): Outcome;
  saveCalN(payload: { modeKey?: CalModeKey; pts: readonly CalPoint[] }): Outcome<unknown, "bad-mode">;
  /** Moves the left, right, top and bottom edge of the 2-point data and sends it. */
  trimAdjust(payload: {
    dx1?: number;
    dx2?: number;
    dy1?: number;
    dy2?: number;
  }): Outcome<CalData2 & { reverse: number; hex: string }>;
  trimSave(): Outcome;
  /** `cells[i][j]`; width and height count the fields between the cells. */
  pressureGrid(): Outcome<{ width: number; height: number; cells: PressureCell[][] }>;
  pressureLive(): Outcome<{ value: number }>;
  pressureSet(payload: { value?: number; ix?: number; iy?: number }): Outcome;
  pressureReset(): Outcome;
  /** Where the frame is touched, before calibration; fails while it isn't. */
  getDeviceCoord(): Outcome<CalPoint>;
  /** Quarter turns, and not 0 when mirrored. */
  getOrient(): Outcome<{ rotation: number; reverse: number }>;
};
