import type { Stroke, StrokePoint } from "../document/document.ts";
import { type Bounds, pointBounds } from "../document/rotatedBox.ts";
import { inkWidth } from "./width.ts";

/** The ink may swing out between its points, and its edges are soft, in dip. */
export const inkMargin = 5;

/** How far from its first point a part of a stroke may reach, in dip: the box around a long line is mostly empty. */
const partReach = 100;

/** Works something out once for each finished stroke, since such a stroke never changes. */
function remembered<Boxes>(measure: (stroke: Stroke) => Boxes): (stroke: Stroke) => Boxes {
  const boxes = new WeakMap<Stroke, Boxes>();
  return (stroke) => {
    const box = boxes.get(stroke) ?? measure(stroke);
    boxes.set(stroke, box);
    return box;
  };
}

/** The box around the points of a finished stroke. */
export const pathBox = remembered(({ points }) => pointBounds(points) ?? { x: 0, y: 0, w: 0, h: 0 });

function boxAround(stroke: Stroke, points: readonly StrokePoint[], path: Bounds): Bounds {
  const width = points.reduce((widest, point) => Math.max(widest, inkWidth(stroke, point)), 0);
  return grow(path, width / 2 + inkMargin);
}

/** A box that no ink of a finished stroke leaves. */
export const inkBox = remembered((stroke) => boxAround(stroke, stroke.points, pathBox(stroke)));

/** Boxes around the ink of a finished stroke, each around a short part of it. */
export const inkParts = remembered((stroke) => {
  const { points } = stroke;
  const parts: Bounds[] = [];
  let start = 0;
  for (const [index, { x, y }] of points.entries()) {
    const from = points[start]!;
    const far = Math.max(Math.abs(x - from.x), Math.abs(y - from.y)) > partReach;
    if (!far && index < points.length - 1) continue;
    const part = points.slice(start, index + 1);
    parts.push(boxAround(stroke, part, pointBounds(part)!));
    start = index;
  }
  return parts;
});

export function grow({ x, y, w, h }: Bounds, reach: number): Bounds {
  return { x: x - reach, y: y - reach, w: w + 2 * reach, h: h + 2 * reach };
}

/** The box around all of them. */
export function around(all: readonly Bounds[]): Bounds {
  const corners = all.flatMap(({ x, y, w, h }) => [
    { x, y },
    { x: x + w, y: y + h },
  ]);
  return pointBounds(corners) ?? { x: 0, y: 0, w: 0, h: 0 };
}

export function overlap(a: Bounds, b: Bounds): boolean {
  return a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h;
}
