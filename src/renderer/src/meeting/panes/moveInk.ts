import type { Stroke } from "../../document/document.ts";
import { inkWidth } from "../../ink/width.ts";
import { isSignature, type StrokesChange } from "../paper.ts";
import { holds, type InkMove } from "./plots.ts";

/** Lines grow with the area, so that they are as thick as before when it has its old shape again. */
function moved(stroke: Stroke, { old, next }: InkMove): Stroke {
  const [sx, sy] = [next.w / old.w, next.h / old.h];
  const factor = Math.sqrt(sx * sy);
  const points = stroke.points.map((point) => ({
    ...point,
    x: next.x + (point.x - old.x) * sx,
    y: next.y + (point.y - old.y) * sy,
    width: inkWidth(stroke, point) * factor,
  }));
  return {
    ...stroke,
    points,
    size: stroke.size * factor,
    ...(stroke.baseWidth && { baseWidth: stroke.baseWidth * factor }),
  };
}

/** Ink goes with the rectangle that holds it; strays, and what none holds, with the whole canvas. */
export function moveInk(moves: readonly InkMove[], canvas: InkMove, strays: WeakSet<Stroke>): StrokesChange {
  // A stroke that several lists hold stays one record.
  const results = new Map<Stroke, Stroke>();
  function change(stroke: Stroke): Stroke {
    if (isSignature(stroke)) return stroke;
    const stray = strays.has(stroke);
    const move = (!stray && moves.find(({ old }) => holds(old, stroke))) || canvas;
    const result = isMove(move) ? moved(stroke, move) : stroke;
    if (stray) strays.add(result);
    return result;
  }
  return (strokes) =>
    strokes.map((stroke) => {
      const result = results.get(stroke) ?? change(stroke);
      results.set(stroke, result);
      return result;
    });
}

/** Finer than what shows, since many small moves may follow each other. */
export const isMove = ({ old, next }: InkMove): boolean =>
  (["x", "y", "w", "h"] as const).some((side) => Math.abs(old[side] - next[side]) > 1e-3);
