import type { LiveStroke, PointerKind, StrokeKind, StrokePoint } from "../board/document.ts";
import { appendPoint } from "../board/pages.ts";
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
  ): LiveStroke;
  /** Adds samples to the stroke; `flush` closes its curve at the last one. */
  extend(penId: number, stroke: LiveStroke, samples: readonly StrokePoint[], flush: boolean): void;
  end(penId: number): void;
  clear(): void;
  /** The points as they would be if the samples came now and the stroke ended. */
  preview(penId: number, points: readonly StrokePoint[], samples: readonly StrokePoint[]): StrokePoint[];
}

export function createPenTool(): PenTool {
  const sessions = new Map<number, PenSession>();

  return {
    begin(penId, pointer, color, size, samples, kind = "pen") {
      const stroke: LiveStroke = { color, size, kind, pointer, points: [] };
      for (const sample of samples) appendPoint(stroke.points, sample);
      const session = createPenSession(kind === "highlighter");
      const last = stroke.points.at(-1);
      if (last) session.seed(last);
      sessions.set(penId, session);
      return stroke;
    },

    extend(penId, stroke, samples, flush) {
      const session = sessions.get(penId);
      if (!session) return;
      const end = samples.length - 1;
      for (let index = 0; index <= end; index++) {
        session.pushRaw(samples[index]!, flush && index === end, stroke.points);
      }
    },

    end(penId) {
      sessions.delete(penId);
    },

    clear() {
      sessions.clear();
    },

    preview: (penId, points, samples) => sessions.get(penId)?.preview(points, samples) ?? [...points],
  };
}
