import type { BoardCard, BoardPoint, EraserHull } from "../../../shared/boards.ts";
import type { Extent } from "../../../shared/size.ts";
import type { BoardDocument, Stroke, StrokePoint } from "../document/document.ts";
import type { BoardHistory } from "../document/history.ts";
import { currentPage } from "../document/pages.ts";
import { cutEach, cutStrokeRects, type EraserMark } from "../ink/eraserGeometry.ts";
import { grow } from "../ink/inkBox.ts";
import type { BoardView } from "../ink/view.ts";
import { createEarlyHulls } from "./earlyHulls.ts";
import { applyHullToSession, createFittedRectSession, hidEraserContactId } from "./fittedSession.ts";
import type { HullFitTrack } from "./hullFit.ts";
import { gapBetween, type SlotRect } from "./layout.ts";

const mmPerInch = 25.4;
const dipPerInch = 96;

interface BoardErasersHost {
  doc: BoardDocument;
  history: Pick<BoardHistory, "remember">;
  view: Pick<BoardView, "paintDry" | "clearInk" | "showHidEraser">;
  boards(): readonly BoardCard[];
  /** Where a board writes on the canvas. */
  place: { rect(board: BoardCard): SlotRect | undefined };
  /** What the board's millimetres are measured against, where that is not where it writes. */
  letterbox?(board: BoardCard): SlotRect | undefined;
  writingPage(): boolean;
  /** Strokes that no eraser cuts. */
  spares?(stroke: Stroke): boolean;
  onCut?(): void;
}

/**
 * The erasers on the boards, each under the key of its contact. What they cut until one of them lifts is one gesture
 * and one undo step.
 */
interface BoardErasers {
  has(key: string): boolean;
  /** One more sample of an eraser, or its first. */
  follow(key: string, board: BoardCard, contact: BoardPoint, sample: StrokePoint): void;
  end(key: string): void;
  /** Those that are still down begin anew with their next sample. */
  endAll(): void;
  /** The outline of an eraser, or of what may become one. It may come before its contact is `down`. */
  outline(key: string, board: BoardCard, hull: EraserHull, down: boolean): void;
}

export function createBoardErasers(host: BoardErasersHost): BoardErasers {
  const { doc, history, view, place, writingPage, letterbox = place.rect } = host;
  const erasing = new Set<string>();
  const tracks = new Map<number, HullFitTrack>();
  const early = createEarlyHulls();
  let gesture = {};
  let nextFlush = 0;

  const session = createFittedRectSession({
    onTimedFallback: schedule,
    hasStrokes: () => currentPage(doc).strokes.length > 0,
  });

  /** The contact's size on the canvas; 0 until its board has told one. */
  function reportedDip(board: BoardCard, { width, height }: BoardPoint): Extent {
    if (width <= 0 || height <= 0) return { w: 0, h: 0 };
    const rect = letterbox(board);
    const measured = rect && board.widthMm > 0 && board.heightMm > 0;
    const perMmX = measured ? rect.w / board.widthMm : dipPerInch / mmPerInch;
    const perMmY = measured ? rect.h / board.heightMm : dipPerInch / mmPerInch;
    return { w: Math.max(1, (width / 10) * perMmX), h: Math.max(1, (height / 10) * perMmY) };
  }

  function cutMarks(marks: EraserMark[]): boolean {
    const page = currentPage(doc);
    const left = cutEach(page.strokes, (stroke) =>
      host.spares?.(stroke) ? null : cutStrokeRects(stroke, marks),
    );
    if (!left) return false;
    history.remember(doc, gesture);
    page.strokes = left;
    host.onCut?.();
    return true;
  }

  function flush(marks: EraserMark[]) {
    cancelAnimationFrame(nextFlush);
    nextFlush = 0;
    const writing = writingPage();
    if (writing && marks.length > 0 && cutMarks(marks)) view.paintDry(currentPage(doc));
    view.clearInk();
    if (writing) for (const preview of session.previews()) view.showHidEraser(preview);
  }

  function schedule() {
    nextFlush ||= requestAnimationFrame(() => flush(session.drain()));
  }

  /**
   * The other boards' parts of the canvas, to the middle between them and this one: a felt that slides off its board
   * doesn't reach over there.
   */
  function nextTo(board: BoardCard): SlotRect[] {
    const own = place.rect(board);
    if (!own) return [];
    return host.boards().flatMap((other) => {
      const rect = place.rect(other);
      const gap = rect ? gapBetween(rect, own) : -1;
      // Slots that share an edge may overlap by a rounding error.
      return rect && gap > -0.1 ? grow(rect, Math.max(0, gap) / 2) : [];
    });
  }

  function move(key: string, board: BoardCard, contact: BoardPoint, sample: StrokePoint) {
    const { w, h } = reportedDip(board, contact);
    session.onSample(hidEraserContactId(key), sample, w, h, nextTo(board));
    schedule();
  }

  function shape(key: string, board: BoardCard, hull: EraserHull) {
    const contactId = hidEraserContactId(key);
    if (!hull.pressed) {
      tracks.delete(contactId);
      session.noteEraserLifted(contactId);
      return schedule();
    }
    const rect = place.rect(board);
    if (!rect || !writingPage()) return;
    const { w } = letterbox(board) ?? rect;
    const mmPerDip = board.widthMm > 0 && w > 1 ? board.widthMm / w : mmPerInch / dipPerInch;
    applyHullToSession({ ...hull, contactId }, session, tracks, { content: rect, mmPerDip });
    schedule();
  }

  const erasers: BoardErasers = {
    has: (key) => erasing.has(key),
    follow(key, board, contact, sample) {
      if (erasing.has(key)) return move(key, board, contact, sample);
      const contactId = hidEraserContactId(key);
      erasing.add(key);
      session.allowPreview(contactId);
      move(key, board, contact, sample);
      const hull = early.take(contactId);
      if (hull) shape(key, board, hull);
    },
    end(key) {
      const contactId = hidEraserContactId(key);
      early.take(contactId);
      if (!erasing.delete(key)) return;
      const rest = session.endContact(contactId);
      tracks.delete(contactId);
      flush(rest);
      // Also while another rests on its board, perhaps for hours.
      gesture = {};
      if (erasing.size > 0) return;
      session.discard();
      tracks.clear();
    },
    endAll() {
      for (const key of [...erasing]) erasers.end(key);
    },
    outline(key, board, hull, down) {
      if (erasing.has(key)) shape(key, board, hull);
      else early.remember({ ...hull, contactId: hidEraserContactId(key) }, down);
    },
  };
  return erasers;
}
