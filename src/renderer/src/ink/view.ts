import type { BoardPage, Stroke, StrokePoint } from "../document/document.ts";
import { keepPagePictures, pageBackground } from "../document/images.ts";
import { radians } from "../document/rotatedBox.ts";
import { applyBoardTransform, boardBox, clearBoard, restCanvas, sizeBitmap } from "../document/zoom.ts";
import { drawHighlighter, drawStroke, opaqueInk } from "./drawStroke.ts";
import { createStrokeLayer } from "./strokeLayer.ts";
import { createTips, type Tail } from "./tips.ts";
import { paintedInkWidth } from "./width.ts";

/** The outline of a board's eraser, in dip. */
export type EraserPreview = { x: number; y: number } & (
  | { kind: "rect"; width: number; height: number; rotationDeg: number }
  | { kind: "circle"; radius: number }
);

/**
 * The ink of the page in view, from the bottom: the page's background picture and highlighters on "hl", the
 * highlighters being drawn on "hl-live", finished pen ink on "dry", a small floating surface for each pen that
 * writes, and eraser previews on "wet".
 */
export interface BoardView {
  /** Fits the bitmaps to the window, which empties them. */
  resize(): void;
  /** Shows the page's finished ink. */
  paintDry(page: BoardPage): void;
  /** The same for a page that comes into view, where very much ink may take some frames. */
  turnTo(page: BoardPage): void;
  /** Adds a finished pen stroke on top. */
  drawCommitted(stroke: Stroke): void;
  commitHighlighter(stroke: Stroke): void;
  /** Clears everything that is not finished. */
  clearWet(): void;
  /** Shows a highlighter stroke as it is now; `drawn` and the answer count its painted points. */
  syncHighlighter(stroke: Stroke, drawn: number): number;
  /** Notes what the next `paintTips` shows for a pen; the points may run ahead of the stroke's own. */
  syncPen(pen: number, stroke: Stroke, points: readonly StrokePoint[]): void;
  paintTips(): void;
  /** Clears the eraser previews. */
  clearInk(): void;
  showEraser(x: number, y: number, radius: number): void;
  showHidEraser(preview: EraserPreview): void;
}

export function createView(
  hl: HTMLCanvasElement,
  hlLive: HTMLCanvasElement,
  dry: HTMLCanvasElement,
  wet: HTMLCanvasElement,
): BoardView {
  const scratch = new OffscreenCanvas(1, 1);
  const highlighters = createStrokeLayer(hl, scratch, (surface, stroke) => drawHighlighter(surface, stroke));
  const pens = createStrokeLayer(dry, scratch, (surface, stroke, places) =>
    drawStroke(surface, stroke, stroke.color, paintedInkWidth, places),
  );
  const tips = createTips(wet);
  const tails = new Map<number, Tail>();
  const liveSurface = hlLive.getContext("2d")!;
  const wetSurface = wet.getContext("2d")!;
  /** Several hands may highlight at once. */
  const liveHighlighters = new Set<Stroke>();

  /**
   * The input layer has to stay on the screen. Clear all through it costs nothing there, and unlike another size of its
   * bitmap that takes no time as an eraser comes or goes.
   */
  function seeWet(seen: boolean): void {
    wet.style.opacity = seen ? "" : "0";
  }

  function openWet(): void {
    const { width, height } = boardBox(wet);
    sizeBitmap(wet, width, height);
    applyBoardTransform(wetSurface);
    seeWet(true);
  }

  function clearEraser(): void {
    if (wet.style.opacity === "0") return;
    clearBoard(wetSurface, wet);
    seeWet(false);
  }

  function clearLive(): void {
    tails.clear();
    tips.clear();
    if (liveHighlighters.size === 0) return;
    liveHighlighters.clear();
    clearBoard(liveSurface, hlLive);
    restCanvas(hlLive, false);
  }

  function showPage(page: BoardPage, how: "show" | "turnTo"): void {
    keepPagePictures(page);
    const view = boardBox(wet);
    const marks = page.strokes.filter(({ kind }) => kind === "highlighter");
    const picture = pageBackground(page);
    const width = page.width >= 1 ? page.width : view.width;
    const height = page.height >= 1 ? page.height : view.height;
    highlighters[how](marks, picture && { picture, width, height });
    pens[how](page.strokes.filter(({ kind }) => kind !== "highlighter"));
  }

  seeWet(false);

  return {
    resize() {
      const { width, height } = boardBox(wet);
      for (const layer of [hl, hlLive, dry]) sizeBitmap(layer, width, height);
      highlighters.forget();
      pens.forget();
      clearEraser();
      clearLive();
    },

    paintDry: (page) => showPage(page, "show"),
    turnTo: (page) => showPage(page, "turnTo"),

    drawCommitted: pens.add,

    commitHighlighter: highlighters.add,

    clearWet() {
      clearEraser();
      clearLive();
    },

    syncHighlighter(stroke, drawn) {
      const count = stroke.points.length;
      if (count === 0 || (count === drawn && liveHighlighters.has(stroke))) return count;
      liveHighlighters.add(stroke);
      clearBoard(liveSurface, hlLive);
      for (const live of liveHighlighters) drawStroke(liveSurface, live, opaqueInk(live.color));
      restCanvas(hlLive, true);
      return count;
    },

    syncPen(pen, stroke, points) {
      tails.set(pen, { stroke, points });
    },

    paintTips() {
      tips.paint(tails);
      tails.clear();
    },

    clearInk: clearEraser,

    showEraser(x, y, radius) {
      openWet();
      wetSurface.fillStyle = "#eeeeee";
      wetSurface.beginPath();
      wetSurface.arc(x, y, Math.max(1, radius), 0, 2 * Math.PI);
      wetSurface.fill();
    },

    showHidEraser(preview) {
      openWet();
      wetSurface.save();
      wetSurface.translate(preview.x, preview.y);
      wetSurface.beginPath();
      if (preview.kind === "rect") {
        const { width, height, rotationDeg } = preview;
        wetSurface.rotate(radians(rotationDeg));
        wetSurface.roundRect(
          -width / 2,
          -height / 2,
          width,
          height,
          Math.min(8, Math.min(width, height) / 4),
        );
      } else {
        wetSurface.arc(0, 0, preview.radius, 0, 2 * Math.PI);
      }
      wetSurface.fillStyle = "#0e7a88";
      wetSurface.fill();
      wetSurface.strokeStyle = "#00a8c0";
      wetSurface.lineWidth = 3;
      wetSurface.stroke();
      wetSurface.restore();
    },
  };
}
