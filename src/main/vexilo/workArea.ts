import type { Rectangle, Size } from "electron";
import { clamp } from "../../shared/clamp.ts";

/** Window managers add borders and round sizes. */
const slack = 8;

export const fillsWorkArea = (bounds: Rectangle, workArea: Rectangle): boolean =>
  (["x", "y", "width", "height"] as const).every((side) => Math.abs(bounds[side] - workArea[side]) < slack);

/** The size that the window had last, or else one that leaves some of the desktop to be seen. */
export function centredIn(workArea: Rectangle, size: Size | null): Rectangle {
  const width = size?.width ?? clamp(workArea.width - 160, 900, 1100);
  const height = size?.height ?? clamp(workArea.height - 120, 640, 760);
  return {
    x: workArea.x + Math.max(0, Math.round((workArea.width - width) / 2)),
    y: workArea.y + Math.max(0, Math.round((workArea.height - height) / 2)),
    width,
    height,
  };
}
