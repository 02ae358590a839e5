import type { GridKind } from "../../../shared/config.ts";
import { minuteStamp } from "../../../shared/localTime.ts";
import { withTimeout } from "../../../shared/withTimeout.ts";
import type { BoardDocument } from "../document/document.ts";
import { withPagePictures } from "../document/images.ts";
import { plainJpeg } from "../document/jpegFile.ts";
import { copyDocument } from "../document/pages.ts";
import { boardPixelRatio, type Surface } from "../document/zoom.ts";
import { writtenPage } from "../ink/pageFit.ts";
import { paintSharePage } from "./thumbnails.ts";

/** Bounds of a rendered page, so that a dense 8K display does not fill the memory. */
const maxRatio = 2;
const maxSide = 4096;

/** However slow the computer is, one page takes less. The exit waits for a PDF that is being made. */
const sheetLimitMs = 60_000;

/** One page of a PDF. */
interface PdfSheet {
  /** In dip. */
  width: number;
  height: number;
  /** A picture that already is all there is to see, as an address or bare Base64. It may still have to be painted. */
  picture?: string | undefined;
  /** Covers the whole sheet; the surface is scaled to dip. */
  paint(surface: Surface): void | Promise<void>;
}

/** A PDF with one picture on each page; null without any sheet. */
export async function sheetsToPdf(sheets: readonly PdfSheet[]): Promise<Uint8Array | null> {
  if (sheets.length === 0) return null;
  // Large, and few lessons end in a PDF.
  const { createPdf } = await import("./pdfFile.ts");
  const pdf = await createPdf();
  const canvas = document.createElement("canvas");
  let packing = Promise.resolve();

  /** Ends when the sheet is painted and the one before it is packed. */
  async function add({ width, height, picture, paint }: PdfSheet): Promise<void> {
    const scale = Math.min(maxRatio, boardPixelRatio(), maxSide / Math.max(width, height));
    const pixels = {
      width: Math.max(1, Math.round(width * scale)),
      height: Math.max(1, Math.round(height * scale)),
    };
    const jpeg = picture && plainJpeg(picture, pixels, maxSide);
    if (!jpeg) {
      Object.assign(canvas, pixels);
      const surface = canvas.getContext("2d", { alpha: false })!;
      surface.scale(scale, scale);
      await paint(surface);
    }
    await packing;
    // The canvas is free again at once.
    packing = pdf.addPage(width, height, jpeg || canvas);
    packing.catch(() => {});
  }

  for (const sheet of sheets) await withTimeout(add(sheet), sheetLimitMs);
  await withTimeout(packing, sheetLimitMs);
  return pdf.save();
}

/** The whole board, each page in the size that it was written in; null when it has no pages. */
export function pagesToPdf(
  board: BoardDocument,
  color: string,
  grid: GridKind,
  viewWidth: number,
  viewHeight: number,
): Promise<Uint8Array | null> {
  return sheetsToPdf(
    copyDocument(board).pages.map((each) => {
      const page = writtenPage(each);
      const width = Math.max(1, Math.round(page.width >= 1 ? page.width : viewWidth));
      const height = Math.max(1, Math.round(page.height >= 1 ? page.height : viewHeight));
      const paint = (surface: Surface) =>
        withPagePictures(page, () => paintSharePage(surface, page, width, height, color, grid));
      const isBare = [page.strokes, page.images, page.texts].every((marks) => marks.length === 0);
      return { width, height, picture: isBare ? page.backgroundImage : undefined, paint };
    }),
  );
}

/** The name under which a PDF is shared, like "20260305-0907.pdf". */
export function shareFileName(time = new Date()): string {
  return `${minuteStamp(time)}.pdf`;
}
