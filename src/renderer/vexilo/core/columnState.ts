// What the signal test keeps in the page's state.

import type { AutoCheckResult } from "../../../shared/vexilo/signals.ts";
import { ORANGE } from "./palette.ts";

export const ECOORD_X = 0;
export const ECOORD_Y = 1;
export type Coord = typeof ECOORD_X | typeof ECOORD_Y;

/** A lamp's light runs obliquely forward, straight across, or obliquely backward. */
export const EDIR_F = 0;
export const EDIR_M = 1;
export const EDIR_B = 2;
export type Direction = typeof EDIR_F | typeof EDIR_M | typeof EDIR_B;

type SeriesKey =
  | `${"value" | "power" | "standard" | "fluctuation"}${"X" | "Y"}`
  | `${"value" | "power"}${"X" | "Y"}${"F" | "M" | "B"}`;

/** One byte for each lamp; empty where nothing was read. */
type ColumnSeries = Record<SeriesKey, number[]>;

export function emptyColumnSeries(): ColumnSeries {
  const kinds = ["value#", "power#", "standard#", "fluctuation#"];
  const directed = [..."BMF"].flatMap((direction) => [`value#${direction}`, `power#${direction}`]);
  const keys = [...kinds, ...directed].flatMap((key) => [key.replace("#", "X"), key.replace("#", "Y")]);
  return Object.fromEntries(keys.map((key) => [key, [] as number[]])) as ColumnSeries;
}

export const NO_VERDICT: Readonly<AutoCheckResult> = {
  bError: -1,
  iDir: 0,
  iLedAtt: 0,
  iLedStart: 0,
  iLedEnd: 0,
};

export const createColumnState = () => ({
  /** One direction, or all three. */
  scan: "middle" as "middle" | "all",
  direction: EDIR_M as Direction,
  /** The frame's touch output stays on during the test. */
  touch: true,
  power: true,
  value: true,
  standard: false,
  showAll: false,
  fluctuate: false,
  ledOn: true,
  running: false,
  /** The full-screen chart is open. */
  zoom: false,
  auto: false,
  error: NO_VERDICT,
  series: emptyColumnSeries(),

  // Taken from the frame at every start.
  viewY: true,
  avgValue: true,
  autoRAgc: false,
  firmwareNum: 0,
  minAdc: 0,
  errAdc: 0,
  obqErrAdc: 0,
  xLampNo: 0,
  yLampNo: 0,
  boardsX: [] as number[],
  boardsY: [] as number[],
  caption: "",
  captionColor: ORANGE as string,
  magnX: "",
  magnY: "",

  /** Lamp tips are on. */
  textLampNO: false,
  /** The bar under the pointer, from 1; 0 for none. */
  selectLed: 0,
  selectLedCoord: ECOORD_X as Coord,
  selectLedDir: null as Direction | null,
  tipX: 0,
  tipY: 0,
  lampTip: "",
  /** The hover that `lampTip` was made for. */
  lampTipKey: "",
});

export type ColumnState = ReturnType<typeof createColumnState>;
