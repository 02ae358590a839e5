// How calibration points lie in a report: from byte 6, each as x and y with the high byte first.

import type { CalData2, CalPoint } from "../../../shared/vexilo/calibration.ts";
import { be16 } from "./fields.ts";

export const pointsOf = (report: Buffer, count: number): CalPoint[] =>
  Array.from({ length: count }, (_, index) => ({
    x: report.readUInt16BE(6 + 4 * index),
    y: report.readUInt16BE(8 + 4 * index),
  }));

/** A missing point is (0, 0). */
export const pointBytes = (points: readonly (CalPoint | undefined)[]): number[] =>
  points.flatMap((point) => [...be16(point?.x), ...be16(point?.y)]);

/** The 2-point data travels as the four corners of its rectangle, clockwise from the top left. */
export const cornersOf = ({
  leftX = 0,
  leftY = 0,
  rightX = 0,
  rightY = 0,
}: Partial<CalData2>): CalPoint[] => [
  { x: leftX, y: leftY },
  { x: rightX, y: leftY },
  { x: rightX, y: rightY },
  { x: leftX, y: rightY },
];

export const rectangleOf = ([topLeft, , bottomRight]: CalPoint[]): CalData2 => ({
  leftX: topLeft!.x,
  leftY: topLeft!.y,
  rightX: bottomRight!.x,
  rightY: bottomRight!.y,
});
