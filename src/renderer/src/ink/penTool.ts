import type { LiveStroke, PointerKind, StrokeKind, StrokePoint } from "../document/document.ts";
import { appendPoint } from "../document/pages.ts";
import type { Move } from "../document/vector.ts";
import { createPenSession, type PenSession } from "./penSession.ts";

/** Writes strokes: one smoothing session for each pen that is down. */
export interface PenTool {
  begin(
    penId: number,
    pointer: PointerKind,
    color: string,
    size: number,
    samples: readonly StrokePoint[],
    kind?: StrokeKind,
    blunt?: boolean,
  ): LiveStroke;
  /** Adds samples to the stroke; `flush` closes its curve at the last one, or where the pen was last. */
  extend(penId: number, stroke: LiveStroke, samples: readonly StrokePoint[], flush: boolean): void;
  end(penId: number): void;
  clear(): void;
  /** Moves what the pen is writing, which goes on from there. */
  carry(penId: number, move: Move): void;
  /** The points as they would be if the samples came now and the stroke ended. */
  preview(penId: number, points: readonly StrokePoint[], samples: readonly StrokePoint[]): StrokePoint[];
}

interface Pen {
  session: PenSession;
  /** Those of its stroke. */
  points: StrokePoint[];
  /** Its newest sample, which the curve has not reached yet. */
  newest: StrokePoint | undefined;
}

export function createPenTool(): PenTool {
  const pens = new Map<number, Pen>();

  return {
    begin(penId, pointer, color, size, samples, kind = "pen", blunt = false) {
      const stroke: LiveStroke = { color, size, kind, pointer, points: [] };
      for (const sample of samples) appendPoint(stroke.points, sample);
      const session = createPenSession(kind === "highlighter", blunt);
      const newest = stroke.points.at(-1);
      if (newest) session.seed(newest);
      pens.set(penId, { session, points: stroke.points, newest });
      return stroke;
    },

    extend(penId, stroke, samples, flush) {
      const pen = pens.get(penId);
      if (!pen) return;
      const newest = samples.at(-1) ?? pen.newest;
      for (const sample of samples.slice(0, -1)) pen.session.pushRaw(sample, false, stroke.points);
      if (newest && (flush || samples.length > 0)) pen.session.pushRaw(newest, flush, stroke.points);
      pen.newest = newest;
    },

    end(penId) {
      pens.delete(penId);
    },

    clear() {
      pens.clear();
    },

    carry(penId, move) {
      const pen = pens.get(penId);
      if (!pen) return;
      pen.session.carry(move, pen.points);
      pen.newest &&= move(pen.newest);
    },

    preview: (penId, points, samples) => pens.get(penId)?.session.preview(points, samples) ?? [...points],
  };
}
