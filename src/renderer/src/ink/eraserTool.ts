import type { Stroke, StrokePoint } from "../board/document.ts";
import { appendPoint } from "../board/pages.ts";
import { pointBounds } from "../board/rotatedBox.ts";
import { cut } from "./eraserGeometry.ts";
import { grow, inkBox, overlap } from "./inkBox.ts";

/** The round eraser. */
export interface EraserTool {
  /** A new path through the samples. */
  begin(samples: readonly StrokePoint[]): StrokePoint[];
  /**
   * Appends the samples and returns the part of the path that is new. Only that part is to be applied: ink that
   * others wrote meanwhile where the eraser went before is theirs.
   */
  extend(path: StrokePoint[], samples: readonly StrokePoint[]): StrokePoint[];
  /** The strokes without what the samples rub out, or null when they touch nothing. */
  apply(strokes: readonly Stroke[], samples: readonly StrokePoint[]): Stroke[] | null;
}

export function createEraserTool(readRadius: () => number): EraserTool {
  function extend(path: StrokePoint[], samples: readonly StrokePoint[]): StrokePoint[] {
    const before = path.length;
    for (const sample of samples) appendPoint(path, sample);
    return path.slice(before);
  }

  return {
    begin: (samples) => extend([], samples),
    extend,

    apply(strokes, samples) {
      const path = pointBounds(samples);
      if (!path) return null;
      const radius = readRadius();
      const band = grow(path, radius);
      let erased = false;
      const left = strokes.flatMap((stroke) => {
        const pieces = overlap(inkBox(stroke), band) ? cut(stroke, samples, radius) : null;
        if (pieces) erased = true;
        return pieces ?? stroke;
      });
      return erased ? left : null;
    },
  };
}
