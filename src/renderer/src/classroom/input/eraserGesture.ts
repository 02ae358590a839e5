import type { BoardDocument, Point, Stroke } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { currentPage } from "../../document/pages.ts";
import type { EraserTool } from "../../ink/eraserTool.ts";

/** An eraser that is down, and the way that it has gone. */
export interface Eraser {
  eraser: EraserTool;
  path: Point[];
}

interface EraserGestureHost {
  doc: BoardDocument;
  history: Pick<BoardHistory, "remember" | "forget">;
  /** The page has other strokes, not painted yet. */
  onChange(): void;
}

/** What the erasers at the screen do that are down at the same time. It is one undo step. */
interface EraserGesture {
  /** One more part of an eraser's way, or its first. */
  erase(by: Eraser, samples: readonly Point[]): void;
  /** It was only a hand that leant there. What it has wiped is back, and what others wiped meanwhile stays so. */
  giveBack(by: Eraser): void;
  /** The next eraser begins another one. */
  finish(): void;
}

export function createEraserGesture({ doc, history, onChange }: EraserGestureHost): EraserGesture {
  /** Their ways lead from the strokes `before` to those that are `left`. */
  let erasers = new Set<Eraser>();
  let before: Stroke[] = [];
  let left: Stroke[] = [];
  let count = 0;

  /** Whether nobody else has changed the strokes since. */
  const isNewest = () => erasers.size > 0 && left === currentPage(doc).strokes && left.length === count;

  function leave(strokes: Stroke[]): void {
    currentPage(doc).strokes = strokes;
    left = strokes;
    count = strokes.length;
  }

  return {
    erase(by, samples) {
      const { strokes } = currentPage(doc);
      if (!isNewest()) {
        // What was wiped until now stays so, and what was written there since stays.
        for (const { path } of erasers) path.splice(0, path.length - 1);
        erasers.clear();
        before = strokes;
        leave(strokes);
      }
      const way = by.eraser.extend(by.path, samples);
      if (way.length === 0) return;
      erasers.add(by);
      const rest = by.eraser.apply(strokes, way);
      if (!rest) return;
      history.remember(doc, erasers);
      leave(rest);
      onChange();
    },
    giveBack(by) {
      if (!isNewest()) return;
      erasers.delete(by);
      leave(
        [...erasers].reduce((strokes, { eraser, path }) => eraser.apply(strokes, path) ?? strokes, before),
      );
      history.forget(doc);
      onChange();
    },
    finish() {
      erasers = new Set();
    },
  };
}
