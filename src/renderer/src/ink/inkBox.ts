import type { Stroke } from "../document/document.ts";
import { type Bounds, pointBounds } from "../document/rotatedBox.ts";
import { inkWidth } from "./width.ts";

/** The ink may swing out between its points, and its edges are soft, in dip. */
export const inkMargin = 5;

/** Works a box out once for each finished stroke, since such a stroke never changes. */
function remembered(measure: (stroke: Stroke) => Bounds): (stroke: Stroke) => Bounds {
  const boxes = new WeakMap<Stroke, Bounds>();
  return (stroke) => {
    const box = boxes.get(stroke) ?? measure(stroke);
    boxes.set(stroke, box);
    return box;
  };
}

/** The box around the points of a finished stroke. */
export const pathBox = remembered(({ points }) => pointBounds(points) ?? { x: 0, y: 0, w: 0, h: 0 });

/** A box that no ink of a finished stroke leaves. */
export const inkBox = remembered((stroke) => {
  const width = stroke.points.reduce((widest, point) => Math.max(widest, inkWidth(stroke, point)), 0);
  return grow(pathBox(stroke), width / 2 + inkMargin);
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
