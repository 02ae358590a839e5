import type { GridKind } from "../../../shared/config.ts";
import { minuteStamp } from "../../../shared/minuteStamp.ts";
import type { BoardDocument, BoardPage } from "./document.ts";
import { withPagePictures } from "./images.ts";
import { paintSharePage } from "./thumbnails.ts";
import { boardPixelRatio } from "./zoom.ts";

/** Bounds of a rendered page, so that a dense 8K display does not fill the memory. */
const maxRatio = 2;
const maxSide = 4096;

/** Paints the page with all its pictures. */
function renderPage(
  page: BoardPage,
  width: number,
  height: number,
  color: string,
  grid: GridKind,
): Promise<ImageBitmap> {
  return withPagePictures(page, () => {
    const scale = Math.min(maxRatio, boardPixelRatio(), maxSide / Math.max(width, height));
    const pixels = (length: number) => Math.max(1, Math.round(length * scale));
    const canvas = new OffscreenCanvas(pixels(width), pixels(height));
    const surface = canvas.getContext("2d", { alpha: false })!;
    surface.scale(scale, scale);
    paintSharePage(surface, page, width, height, color, grid);
    return canvas.transferToImageBitmap();
  });
}

/** The whole document as a PDF, one picture on each page; null when it has no pages. */
export async function pagesToPdf(
  document: BoardDocument,
  color: string,
  grid: GridKind,
  viewWidth: number,
  viewHeight: number,
): Promise<Uint8Array | null> {
  if (document.pages.length === 0) return null;
  // Large, and few lessons end in a PDF.
  const { writePdf } = await import("./pdfFile.ts");
  const side = (own: number, view: number) => Math.max(1, Math.round(own >= 1 ? own : view));
  return writePdf(
    document.pages.map((page) => {
      const width = side(page.width, viewWidth);
      const height = side(page.height, viewHeight);
      return { width, height, render: () => renderPage(page, width, height, color, grid) };
    }),
  );
}

/** The name under which a PDF is shared, like "20260305-0907.pdf". */
export function shareFileName(time = new Date()): string {
  return `${minuteStamp(time)}.pdf`;
}
