import type { BoardDocument, LiveStroke, PointerKind, Stroke, StrokePoint } from "../document/document.ts";
import type { BoardHistory } from "../document/history.ts";
import { currentPage } from "../document/pages.ts";
import type { Move } from "../document/vector.ts";
import type { PenTool } from "./penTool.ts";
import type { BoardView } from "./view.ts";

/** Above every pointer id, so that the pens of live ink never meet the pens that a page runs itself. */
const hidPenBase = 2_000_000_000;
/** A contact that stayed this near its first point, in dip on each axis, wrote nothing on purpose. */
const speckReach = 4;

interface LiveInkHost {
  pen: PenTool;
  history: Pick<BoardHistory, "remember">;
  doc: BoardDocument;
  view: Pick<BoardView, "syncPen" | "drawCommitted">;
  onCommit?(stroke: Stroke): void;
}

/**
 * The strokes being written now, by the key of what writes them: a screen pointer's id as text, or
 * "deviceIndex:contactId" for a contact of a writing board.
 */
export interface LiveInk {
  has(key: string): boolean;
  /** Whether anybody is writing. */
  any(): boolean;
  /** Whether a screen pointer is writing. */
  hasLocal(): boolean;
  down(
    key: string,
    samples: readonly StrokePoint[],
    color: string,
    size: number,
    pointer: PointerKind,
    predicted?: readonly StrokePoint[],
    baseWidth?: number,
    /** A blunt one does not narrow the stroke's end into a tip. */
    nib?: "flat" | "blunt",
  ): void;
  move(key: string, samples: readonly StrokePoint[], predicted?: readonly StrokePoint[]): void;
  /** Finishes the stroke and puts it on the current page as one undo step. */
  up(key: string, samples: readonly StrokePoint[]): void;
  /** Whether the contact has hardly moved since it came down. */
  speck(key: string): boolean;
  /** Forgets the stroke without putting it on the page. */
  drop(key: string): void;
  /** Finishes every stroke of one writing board. */
  endIndex(deviceIndex: number): void;
  /** Finishes and keeps every stroke as it is now. */
  finish(): void;
  clear(): void;
  /** Moves what the pens of a writing board, or those at the screen, are writing; they go on from there. */
  carry(move: Move, deviceIndex?: number): void;
  /** Hands every stroke to the view, for its next paint. */
  paint(): void;
  /** `repaint` after a stroke grew, `rebuild` after one left the live ink. */
  setPainter(repaint: () => void, rebuild: () => void): void;
  /** The hook sees each finished stroke and returns the one to keep. */
  setBeforeCommit(hook: (key: string, stroke: LiveStroke) => Stroke): void;
  /** The hook sees the points of each stroke that is about to be painted and returns those to show. */
  setWhileDrawing(hook: (key: string, points: readonly StrokePoint[]) => readonly StrokePoint[]): void;
}

interface Live {
  penId: number;
  stroke: LiveStroke;
  /** Painted ahead of the stroke's own points, never kept. */
  ahead: readonly StrokePoint[];
}

export function createLiveInk({ pen, history, doc, view, onCommit }: LiveInkHost): LiveInk {
  const lives = new Map<string, Live>();
  let lastPenId = hidPenBase;
  let repaint = () => {};
  let rebuild = () => {};
  let beforeCommit = (_key: string, stroke: LiveStroke): Stroke => stroke;
  let whileDrawing = (_key: string, points: readonly StrokePoint[]) => points;

  function finish(key: string, samples: readonly StrokePoint[]): void {
    const live = lives.get(key);
    if (!live) return;
    const { penId, stroke } = live;
    pen.extend(penId, stroke, samples, true);
    lives.delete(key);
    const finished = beforeCommit(key, stroke);
    pen.end(penId);
    if (finished.points.length > 0) {
      history.remember(doc);
      currentPage(doc).strokes.push(finished);
      onCommit?.(finished);
      view.drawCommitted(finished);
    }
    rebuild();
  }

  return {
    has: (key) => lives.has(key),
    any: () => lives.size > 0,

    hasLocal: () => [...lives.keys()].some((key) => !key.includes(":")),

    down(key, samples, color, size, pointer, predicted = [], baseWidth = 0, nib) {
      if (lives.has(key) || samples.length === 0) return;
      const penId = ++lastPenId;
      const stroke: LiveStroke = {
        ...pen.begin(penId, pointer, color, size, samples, "pen", nib === "blunt"),
        ...(baseWidth > 0 && { baseWidth }),
        ...(nib === "flat" && { flat: true }),
      };
      lives.set(key, { penId, stroke, ahead: predicted });
      repaint();
    },

    move(key, samples, predicted = []) {
      const live = lives.get(key);
      if (!live) return;
      pen.extend(live.penId, live.stroke, samples, false);
      // The curve trails its newest sample by half a step; running it on to there keeps the ink at the pen's tip.
      live.ahead = predicted.length > 0 ? predicted : samples.slice(-1);
      repaint();
    },

    up: finish,

    speck(key) {
      const live = lives.get(key);
      if (!live) return false;
      const first = live.stroke.points[0];
      return live.stroke.points.every(
        ({ x, y }) => Math.abs(x - first!.x) <= speckReach && Math.abs(y - first!.y) <= speckReach,
      );
    },

    drop(key) {
      const live = lives.get(key);
      if (!live) return;
      pen.end(live.penId);
      lives.delete(key);
      rebuild();
    },

    endIndex(deviceIndex) {
      for (const key of [...lives.keys()]) {
        if (key.startsWith(`${deviceIndex}:`)) finish(key, []);
      }
    },

    finish() {
      for (const key of [...lives.keys()]) finish(key, []);
    },

    clear() {
      for (const { penId } of lives.values()) pen.end(penId);
      lives.clear();
    },

    carry(move, deviceIndex) {
      for (const [key, live] of lives) {
        if (deviceIndex === undefined ? key.includes(":") : !key.startsWith(`${deviceIndex}:`)) continue;
        pen.carry(live.penId, move);
        live.ahead = [];
      }
    },

    paint() {
      for (const [key, { penId, stroke, ahead }] of lives) {
        const points = ahead.length > 0 ? pen.preview(penId, stroke.points, ahead) : stroke.points;
        view.syncPen(penId, stroke, whileDrawing(key, points));
      }
    },

    setPainter(nextRepaint, nextRebuild) {
      repaint = nextRepaint;
      rebuild = nextRebuild;
    },

    setBeforeCommit(hook) {
      beforeCommit = hook;
    },

    setWhileDrawing(hook) {
      whileDrawing = hook;
    },
  };
}
