import type { GridKind } from "../../../shared/config.ts";
import { paintGround } from "../document/background.ts";
import { boardTone } from "../document/color.ts";
import type { BoardPage, Stroke } from "../document/document.ts";
import { drawPageBackground, drawPageImages } from "../document/images.ts";
import { drawPageTexts } from "../document/texts.ts";
import { type Surface, sizeBitmap } from "../document/zoom.ts";
import { drawUnzoomed, opaqueInk } from "../ink/drawStroke.ts";
import { highlighterOpacity, inkWidth } from "../ink/width.ts";

/** Between a thumbnail's edge and its page, in CSS px. */
const inset = 2;
/** Thinner lines would fade into the board's colour, in CSS px. */
const thinnestLine = 0.7;

type PaintInk = (surface: Surface, stroke: Stroke) => void;

/** As plain lines: nobody sees on a thumbnail how the ink's width changes, and they take a quarter of the time. */
const paintInkLine =
  (thinnest: number): PaintInk =>
  (surface, stroke) => {
    const { points, kind, color } = stroke;
    const [first] = points;
    if (!first) return;
    surface.lineCap = surface.lineJoin = "round";
    surface.lineWidth = points.reduce((widest, point) => Math.max(widest, inkWidth(stroke, point)), thinnest);
    surface.strokeStyle = kind === "highlighter" ? opaqueInk(color) : color;
    surface.globalAlpha = kind === "highlighter" ? highlighterOpacity : 1;
    surface.beginPath();
    // A line without any length would not be painted.
    surface.moveTo(first.x - 0.01, first.y);
    for (const { x, y } of points) surface.lineTo(x, y);
    surface.stroke();
    surface.globalAlpha = 1;
  };

/** Paints what is on the page, in board dip. */
function paintPageMarks(
  surface: Surface,
  page: BoardPage,
  width: number,
  height: number,
  paintStroke: PaintInk,
): void {
  const { strokes, images, texts } = page;
  drawPageBackground(surface, page.backgroundImage, width, height);
  drawPageImages(
    surface,
    images.filter(({ aboveInk }) => !aboveInk),
  );
  drawPageTexts(
    surface,
    texts.filter(({ aboveInk }) => !aboveInk),
  );
  for (const stroke of strokes) {
    if (stroke.kind === "highlighter") paintStroke(surface, stroke);
  }
  for (const stroke of strokes) {
    if (stroke.kind === "pen") paintStroke(surface, stroke);
  }
  drawPageImages(
    surface,
    images.filter(({ aboveInk }) => aboveInk),
  );
  drawPageTexts(
    surface,
    texts.filter(({ aboveInk }) => aboveInk),
  );
}

/** Paints the whole page on its ground, in board dip. */
export function paintSharePage(
  surface: Surface,
  page: BoardPage,
  width: number,
  height: number,
  color: string,
  grid: GridKind,
): void {
  paintGround(surface, width, height, grid, boardTone(color));
  paintPageMarks(surface, page, width, height, drawUnzoomed);
}

/** Sizes the canvas to the box and fits the page into it. The grid keeps its spacing, or it would be a grey veil. */
export function paintPageThumb(
  canvas: HTMLCanvasElement,
  page: BoardPage,
  color: string,
  grid: GridKind,
  boardWidth: number,
  boardHeight: number,
  boxWidth = 196,
  boxHeight = 104,
): void {
  const [width, height] = boxWidth > 1 && boxHeight > 1 ? [boxWidth, boxHeight] : [196, 104];
  const [pageWidth, pageHeight] = boardWidth > 1 && boardHeight > 1 ? [boardWidth, boardHeight] : [1280, 720];
  // In main memory, where it outlasts a reset of the graphics card.
  const surface = canvas.getContext("2d", { willReadFrequently: true })!;
  const ratio = sizeBitmap(canvas, width, height);
  surface.setTransform(ratio, 0, 0, ratio, 0, 0);
  paintGround(surface, width, height, grid, boardTone(color));

  const innerWidth = Math.max(1, width - 2 * inset);
  const innerHeight = Math.max(1, height - 2 * inset);
  const scale = Math.min(innerWidth / pageWidth, innerHeight / pageHeight);
  surface.save();
  surface.translate(
    inset + (innerWidth - pageWidth * scale) / 2,
    inset + (innerHeight - pageHeight * scale) / 2,
  );
  surface.scale(scale, scale);
  surface.beginPath();
  surface.rect(0, 0, pageWidth, pageHeight);
  surface.clip();
  // Otherwise a picture that is made much smaller loses whole lines, and a slide its letters.
  surface.imageSmoothingQuality = "high";
  // Until it comes into view a page is laid out for the board that it was written on.
  const [laidWidth, laidHeight] = [page.width || pageWidth, page.height || pageHeight];
  surface.scale(pageWidth / laidWidth, pageHeight / laidHeight);
  paintPageMarks(surface, page, laidWidth, laidHeight, paintInkLine(thinnestLine / scale));
  surface.restore();
}
