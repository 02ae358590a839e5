import type { Point, StrokePoint } from "../../document/document.ts";
import { pointBounds } from "../../document/rotatedBox.ts";
import { squaredDistance } from "../../document/vector.ts";
import { grow } from "../../ink/inkBox.ts";
import { fitCubics, runningLengths, sampleCubics } from "./curveFit.ts";
import { type Packet, taperLength, withFreehandWidth } from "./freehandWidth.ts";

/** The pressure that paints exactly the pen's width. */
export const body = 0.5;
const defaultPenWidth = 3;
/** How far in dip a rebuilt point may lie outside the box of the samples. */
const fitSlop = 16;

const penSizeOf = (width: number) => (Number.isFinite(width) && width >= 0.5 ? width : defaultPenWidth);
const even = (points: readonly Point[]): StrokePoint[] =>
  points.map(({ x, y }) => ({ x, y, pressure: body }));

function distinctPoints(raw: readonly Point[]): Point[] {
  const kept: Point[] = [];
  for (const point of raw) {
    const last = kept.at(-1);
    if (!last || squaredDistance(last, point) > 1e-8) kept.push(point);
  }
  return kept;
}

/**
 * The stroke anew from the board's samples: smooth, of living width, ending in a point. One that is no longer than its
 * point, such as a full stop, keeps the pen's width, and so does the end of one that was `cut` under the pen.
 * Empty when that fails.
 */
export function rebuildGlassStroke(
  raw: readonly Point[],
  penWidth: number,
  packets: readonly Packet[],
  cut = false,
): StrokePoint[] {
  const width = penSizeOf(penWidth);
  const box = pointBounds(raw);
  if (!box || raw.length < 2 || raw.some(({ x, y }) => !Number.isFinite(x + y))) return [];
  const distinct = distinctPoints(raw);
  const curve = sampleCubics(fitCubics(distinct, true));
  const length = runningLengths(curve).at(-1) ?? 0;
  const points =
    length < taperLength(width) ? even(raw) : withFreehandWidth(curve, distinct, width, packets, cut);
  const { x: left, y: top, w, h } = grow(box, fitSlop);
  const sound = points.every(
    ({ x, y, pressure }) => x >= left && x <= left + w && y >= top && y <= top + h && pressure > 0,
  );
  return sound ? points.map(({ x, y, pressure }) => ({ x, y, pressure, width: 2 * width * pressure })) : [];
}

/** The points of a stroke that is still being written, as thick as its speed will make it in the end. */
export function applySpeedPressure(
  preview: readonly Point[],
  raw: readonly Point[],
  penWidth: number,
): StrokePoint[] {
  const distinct = distinctPoints(raw);
  return distinct.length < 2 ? even(preview) : withFreehandWidth(preview, distinct, penSizeOf(penWidth));
}
