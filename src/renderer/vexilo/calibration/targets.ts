// Where the targets of the calibration screens lie, and what the points taken at them mean to the frame.

import type { CalData2, CalPoint } from "../../../shared/vexilo/calibration.ts";
import type { StagePoint, StageSize } from "../stage/stage.ts";

/** The frame's units across the whole display, on either axis. */
const UNITS = 4096;

type PointCount = 4 | 9;

export interface Orientation {
  /** 1 is mirrored. */
  reverse: number;
  /** Quarter turns. */
  rotation: number;
}

/** Column and row of each slot of the frame's list of points: the corners clockwise, the centre, the sides. */
const SLOT_PLACES = [
  [0, 0],
  [2, 0],
  [2, 2],
  [0, 2],
  [1, 1],
  [0, 1],
  [1, 0],
  [2, 1],
  [1, 2],
] as const;

/** The slots in the order the person is led through them: once around, then the centre. */
export const TOUR: Record<PointCount, readonly number[]> = {
  4: [0, 1, 2, 3],
  9: [0, 6, 1, 7, 2, 8, 3, 5, 4],
};

/** The slot that each one takes its point from. */
const MIRRORED = [1, 0, 3, 2, 4, 7, 6, 5, 8];
const HALF_TURNED = [2, 3, 0, 1, 4, 7, 8, 5, 6];

/** The targets lie this part of the display from its edges. */
const insetOf = (win10: boolean) => 1 / (win10 ? 6 : 32);

function bySlot(count: PointCount, { width, height }: StageSize, inset: StagePoint): StagePoint[] {
  const xs = [inset.x, width / 2, width - inset.x] as const;
  const ys = [inset.y, height / 2, height - inset.y] as const;
  return SLOT_PLACES.slice(0, count).map(([column, row]) => ({ x: xs[column], y: ys[row] }));
}

/** By slot. */
export function calNTargets(count: PointCount, win10: boolean, size: StageSize): StagePoint[] {
  return bySlot(count, size, { x: size.width * insetOf(win10), y: size.height * insetOf(win10) });
}

/** The points that leave touches where the frame sees them. */
export function defaultCalNPts(count: PointCount, win10: boolean): CalPoint[] {
  const inset = Math.floor(UNITS * insetOf(win10));
  return bySlot(count, { width: UNITS, height: UNITS }, { x: inset, y: inset });
}

export const DEFAULT_CAL2: CalData2 = { leftX: 0x200, leftY: 0x200, rightX: 0xe00, rightY: 0xe00 };

export const cal2Targets = ({ width, height }: StageSize): StagePoint[] => [
  { x: width / 8, y: height / 8 },
  { x: width - width / 8, y: height - height / 8 },
];

/** A turned or mirrored frame gives the two corners in another order. */
export const cal2FromCorners = (a: CalPoint, b: CalPoint): CalData2 => ({
  leftX: Math.min(a.x, b.x),
  leftY: Math.min(a.y, b.y),
  rightX: Math.max(a.x, b.x),
  rightY: Math.max(a.y, b.y),
});

/** A second press at the same target, or one at the wrong corner, leaves less than this between two sides. */
const LEAST_SIDE = UNITS / 16;

export const isRectangle = ({ leftX, leftY, rightX, rightY }: CalData2): boolean =>
  Math.min(rightX - leftX, rightY - leftY) >= LEAST_SIDE;

const LEAST_AREA = (UNITS / 4) ** 2;
/** Nobody misses a target by so much, and no frame is so far out. */
const MOST_STRAY = UNITS / 8;

/** Whether the points, by slot, lie as on a display: each where three of the corners expect it, however that is turned. */
export function isGrid(points: readonly CalPoint[]): boolean {
  const [first, second, fourth] = [points[0]!, points[1]!, points[3]!];
  const column = { x: (second.x - first.x) / 2, y: (second.y - first.y) / 2 };
  const row = { x: (fourth.x - first.x) / 2, y: (fourth.y - first.y) / 2 };
  if (4 * Math.abs(column.x * row.y - column.y * row.x) < LEAST_AREA) return false;
  return points.every(({ x, y }, slot) => {
    const [columns, rows] = SLOT_PLACES[slot]!;
    const strayX = first.x + columns * column.x + rows * row.x - x;
    const strayY = first.y + columns * column.y + rows * row.y - y;
    return Math.hypot(strayX, strayY) <= MOST_STRAY;
  });
}

export const toDeviceUnits = ({ x, y }: StagePoint, { width, height }: StageSize): CalPoint => ({
  x: Math.trunc((x * UNITS) / (width || 1)),
  y: Math.trunc((y * UNITS) / (height || 1)),
});

/** The frame mirrors and turns a touch after calibrating it, so both are undone here. */
export function cal9PointFromScreen(
  points: readonly StagePoint[],
  size: StageSize,
  { reverse, rotation }: Orientation,
): CalPoint[] {
  const taken = (from: CalPoint[], slots: number[]) => from.map((_, slot) => from[slots[slot]!]!);
  let result = points.map((point) => toDeviceUnits(point, size));
  if (reverse === 1) result = taken(result, MIRRORED).map(({ x, y }) => ({ x: UNITS - x, y }));
  if (rotation === 2) result = taken(result, HALF_TURNED).map(({ x, y }) => ({ x: UNITS - x, y: UNITS - y }));
  return result;
}

export const PRESSURE_GRID = { columns: 16, rows: 9, halfSquare: 10 };

export interface PressureTarget extends StagePoint {
  ix: number;
  iy: number;
}

/** The inner crossings, column by column. */
export function pressureTargets({ width, height }: StageSize): PressureTarget[] {
  const { columns, rows } = PRESSURE_GRID;
  const targets: PressureTarget[] = [];
  for (let ix = 1; ix < columns; ix++) {
    for (let iy = 1; iy < rows; iy++) {
      targets.push({ ix, iy, x: (width / columns) * ix, y: (height / rows) * iy });
    }
  }
  return targets;
}

export const pressureTargetAt = (point: StagePoint, size: StageSize): PressureTarget | undefined =>
  pressureTargets(size).find(
    ({ x, y }) => Math.max(Math.abs(point.x - x), Math.abs(point.y - y)) <= PRESSURE_GRID.halfSquare,
  );

/** Left, right, top and bottom. */
export type TrimEdge = "x1" | "x2" | "y1" | "y2";

/**
 * What moves an edge on the screen one step left or up (-1), or right or down (1). The frame's rectangle goes the
 * other way; on a mirrored frame the screen's left edge is the rectangle's right one.
 */
export function trimDelta(edge: TrimEdge, way: -1 | 1, step: number, mirrored: boolean) {
  const swaps = mirrored && (edge === "x1" || edge === "x2");
  const moved = swaps ? (edge === "x1" ? "x2" : "x1") : edge;
  return { dx1: 0, dx2: 0, dy1: 0, dy2: 0, [`d${moved}`]: (swaps ? way : -way) * step };
}
