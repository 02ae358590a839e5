// Where the bands and bars of a signal chart lie. The painter and the lamp tips both go by it.

import {
  type ColumnState,
  type Coord,
  type Direction,
  ECOORD_X,
  ECOORD_Y,
  EDIR_B,
  EDIR_F,
  EDIR_M,
} from "../core/columnState.ts";
import { chartMargins, type Scale } from "../ui/designGrid.ts";

type ChartShape = Pick<ColumnState, "xLampNo" | "yLampNo" | "viewY" | "direction" | "firmwareNum"> & {
  /** Six bands, for both sides in three directions, instead of two. */
  zoomLayout: boolean;
};

interface Mark {
  label: string;
  y: number;
}

export interface Band {
  /** As the keys of its series end. */
  name: `${"X" | "Y"}${"" | "F" | "M" | "B"}`;
  coord: Coord;
  direction: Direction;
  lampNo: number;
  /** The first whole px that belongs to it, and the line on which it ends. */
  top: number;
  axis: number;
  marks: Mark[];
  /** A weak bar is picked from here down, however short it is. */
  pickLine: number;
  /** The receivers' gains stand on it. */
  gainLine: number;
}

export interface ChartGeometry {
  bands: Band[];
  /** From one bar to the next. */
  step: number;
  barWidth: number;
  /** px for one unit of a signal. */
  unit: number;
  /** Where the marks' labels begin. */
  labelX: number;
}

export interface Bar {
  /** From 1. */
  index: number;
  coord: Coord;
  direction: Direction;
}

/** Labels of the high, middle and low mark, each with what the length of a full signal is divided by. */
function markLabels(firmwareNum: number): [label: string, divisor: number][] {
  const early = firmwareNum > 0 && firmwareNum < 4100;
  return [["200", 1.25], early ? ["150", 1.666667] : ["100", 2.4], early ? ["80", 3.125] : ["40", 5.9]];
}

function sidesOf({ xLampNo, yLampNo, viewY }: ChartShape) {
  const x = { side: "X", coord: ECOORD_X, lampNo: xLampNo } as const;
  return viewY ? [x, { side: "Y", coord: ECOORD_Y, lampNo: yLampNo } as const] : [x];
}

function twoBands(height: number, scale: Scale, shape: ChartShape) {
  const { sy, fontH } = scale;
  const { midGap, yMargin, topPad } = chartMargins(scale);
  const xAxis = Math.floor(height / 2 - midGap);
  const bands = sidesOf(shape).map(({ side, coord, lampNo }): Band => {
    const axis = side === "X" ? xAxis : Math.floor(height - yMargin);
    const marks = markLabels(shape.firmwareNum).map(([label, divisor]) => ({
      label,
      y: Math.round(axis - 1 - (xAxis - 7) / divisor),
    }));
    const top = side === "X" ? Math.max(sy(20), fontH) + 1 : xAxis;
    const lines = { pickLine: marks[1]!.y, gainLine: marks[2]!.y };
    return { name: side, coord, direction: shape.direction, lampNo, top, axis, marks, ...lines };
  });
  return { bands, unit: Math.max(1, xAxis - topPad + fontH + sy(5)) / 256 };
}

const directions = [
  ["F", EDIR_F],
  ["M", EDIR_M],
  ["B", EDIR_B],
] as const;
/** The caption's rows take no tips. */
const sixBandsTop = 61;

function sixBands(height: number, scale: Scale, shape: ChartShape) {
  const { sy, fontH } = scale;
  const reserve = Math.max(sy(20), fontH + sy(5));
  const slot = Math.max(1, Math.floor((height - reserve - chartMargins(scale).yMargin) / 6));
  const bands = sidesOf(shape).flatMap(({ side, coord, lampNo }) =>
    directions.map(([letter, direction]): Band => {
      const axis = reserve + (3 * coord + direction + 1) * slot;
      const y = axis - Math.floor(0.4 * slot);
      const lines = { marks: [{ label: "100", y }], pickLine: y, gainLine: y };
      const top = Math.max(sixBandsTop, axis - slot);
      return { name: `${side}${letter}`, coord, direction, lampNo, top, axis, ...lines };
    }),
  );
  return { bands, unit: slot / 256 };
}

export function chartGeometry(width: number, height: number, scale: Scale, shape: ChartShape): ChartGeometry {
  const labelX = width - chartMargins(scale).nonDraw;
  const lamps = Math.max(shape.xLampNo, shape.yLampNo);
  const step = lamps > 0 ? Math.max(1, Math.floor(labelX / lamps)) : 1;
  const bands = (shape.zoomLayout ? sixBands : twoBands)(height, scale, shape);
  return { ...bands, step, barWidth: step > 3 ? step - 1 : step, labelX };
}

/** Of the lamp i, from 0. */
export const barLeft = ({ step }: ChartGeometry, i: number): number => 2 + i * step;

export const barHeight = ({ unit }: ChartGeometry, value: number): number =>
  Math.max(0, Math.floor(value * unit));

/** A strong bar is hit only on itself. */
export function barAt(
  geometry: ChartGeometry,
  { series, firmwareNum }: Pick<ColumnState, "series" | "firmwareNum">,
  x: number,
  y: number,
): Bar | null {
  const band = geometry.bands.find(({ top, axis }) => y >= top && y <= axis - 1);
  const index = Math.floor((x - barLeft(geometry, 0)) / geometry.step) + 1;
  if (!band || index < 1 || index > band.lampNo) return null;
  const value = series[`value${band.name}`][index - 1] ?? 0;
  const strong = value >= (firmwareNum >= 4100 ? 100 : 150);
  const top = strong ? band.axis - 1 - barHeight(geometry, value) : band.pickLine;
  return y >= top ? { index, coord: band.coord, direction: band.direction } : null;
}
