import type { Point, PointerKind, Stroke } from "../document/document.ts";
import { penLevel, penWidth } from "./width.ts";

/* Ink that a tool draws instead of a hand, such as a shape or an arc: as wide at its ends as in its middle. */

const pressure = 0.5;

export interface EvenPen {
  color: string;
  size: number;
  /** In dip. */
  width: number;
}

export function instrumentPen({ penColor, penSize }: { penColor: string; penSize: number }): EvenPen {
  return { color: penColor, size: penLevel(penSize), width: penWidth(penSize, pressure) };
}

export function evenStroke(
  path: readonly Point[],
  { color, size, width }: EvenPen,
  pointer: PointerKind = "mouse",
): Stroke {
  return { color, size, kind: "pen", pointer, points: path.map(({ x, y }) => ({ x, y, pressure, width })) };
}
