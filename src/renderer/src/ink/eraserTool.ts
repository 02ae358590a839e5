import type { Point, Stroke } from "../document/document.ts";
import { appendPoint } from "../document/pages.ts";
import { pointBounds } from "../document/rotatedBox.ts";
import { cut, cutEach, eraserWay, wayStep } from "./eraserGeometry.ts";
import { grow, inkBox, overlap } from "./inkBox.ts";

/** The round eraser. */
export interface EraserTool {
  /** A new path through the samples. */
  begin(samples: readonly Point[]): Point[];
  /**
   * Appends the way through the samples and returns the part of the path that is new. Only that part is to be
   * applied: ink that others wrote meanwhile where the eraser went before is theirs.
   */
  extend(path: Point[], samples: readonly Point[]): Point[];
  /** The strokes without what lies on the path, or null when it touches nothing. */
  apply(strokes: readonly Stroke[], path: readonly Point[]): Stroke[] | null;
}

export function createEraserTool(readRadius: () => number): EraserTool {
  function extend(path: Point[], samples: readonly Point[]): Point[] {
    const before = path.length;
    const step = wayStep(readRadius());
    for (const sample of samples) {
      for (const point of eraserWay(path.at(-1) ?? sample, sample, step)) appendPoint(path, point);
    }
    return path.slice(before);
  }

  return {
    begin: (samples) => extend([], samples),
    extend,

    apply(strokes, path) {
      const bounds = pointBounds(path);
      if (!bounds) return null;
      const radius = readRadius();
      const band = grow(bounds, radius);
      return cutEach(strokes, (stroke) => (overlap(inkBox(stroke), band) ? cut(stroke, path, radius) : null));
    },
  };
}
