import type { GridKind } from "../../../shared/config.ts";
import { minuteStamp } from "../../../shared/minuteStamp.ts";
import type { BoardDocument, BoardPage } from "../document/document.ts";
import { withPagePictures } from "../document/images.ts";
import { copyDocument } from "../document/pages.ts";
import { boardPixelRatio } from "../document/zoom.ts";
import { paintSharePage } from "./thumbnails.ts";

/** Bounds of a rendered page, so that a dense 8K display does not fill the memory. */
const maxRatio = 2;
const maxSide = 4096;

function renderPage(
  canvas: HTMLCanvasElement,
  page: BoardPage,
  width: number,
  height: number,
  color: string,
  grid: GridKind,
): void {
  const scale = Math.min(maxRatio, boardPixelRatio(), maxSide / Math.max(width, height));
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  const surface = canvas.getContext("2d", { alpha: false })!;
  surface.scale(scale, scale);
  paintSharePage(surface, page, width, height, color, grid);
}

/** The whole board as it is now, one picture on each page; null when it has no pages. */
export async function pagesToPdf(
  board: BoardDocument,
  color: string,
  grid: GridKind,
  viewWidth: number,
  viewHeight: number,
): Promise<Uint8Array | null> {
  if (board.pages.length === 0) return null;
  const { pages } = copyDocument(board);
  // Large, and few lessons end in a PDF.
  const { createPdf } = await import("./pdfFile.ts");
  const pdf = await createPdf();
  const canvas = document.createElement("canvas");
  for (const page of pages) {
    const width = Math.max(1, Math.round(page.width >= 1 ? page.width : viewWidth));
    const height = Math.max(1, Math.round(page.height >= 1 ? page.height : viewHeight));
    await withPagePictures(page, () => renderPage(canvas, page, width, height, color, grid));
    await pdf.addPage(width, height, canvas);
  }
  return pdf.save();
}

/** The name under which a PDF is shared, like "20260305-0907.pdf". */
export function shareFileName(time = new Date()): string {
  return `${minuteStamp(time)}.pdf`;
}
