import {
  concatTransformationMatrix,
  drawObject,
  PDFDocument,
  PDFRawStream,
  popGraphicsState,
  pushGraphicsState,
} from "pdf-lib";
import type { GridKind } from "../../../shared/config.ts";
import { minuteStamp } from "../../../shared/minuteStamp.ts";
import type { BoardDocument, BoardPage } from "./document.ts";
import { withPagePictures } from "./images.ts";
import type { CompressedPicture, CompressRequest } from "./pdfWorker.ts";
import { paintSharePage } from "./thumbnails.ts";
import { boardPixelRatio } from "./zoom.ts";

/** A dip is 1/96 of an inch, a point 1/72. */
const pointsPerDip = 72 / 96;
/** Bounds of a rendered page, so that a dense 8K display does not fill the memory. */
const maxRatio = 2;
const maxSide = 4096;
const workers = 3;

/** The page's own size, or the view's where it has none. */
export function pageSize(
  page: BoardPage,
  viewWidth: number,
  viewHeight: number,
): { width: number; height: number } {
  const side = (own: number, view: number) => Math.max(1, Math.round(own >= 1 ? own : view));
  return { width: side(page.width, viewWidth), height: side(page.height, viewHeight) };
}

/** Paints the page for an export, with all its pictures. */
export function renderPage(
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

/** Pages are compressed away from the page's own thread, which stays free for the pen. */
function createCompressor(): { compress(picture: ImageBitmap): Promise<CompressedPicture>; close(): void } {
  const worker = new Worker(new URL("./pdfWorker.ts", import.meta.url), { type: "module" });
  const broken = new Promise<never>((_, reject) => {
    worker.onerror = ({ message }) => reject(new Error(`No compression of pages: ${message}`));
  });
  broken.catch(() => {});
  return {
    compress(picture) {
      const { port1, port2 } = new MessageChannel();
      const answer = new Promise<CompressedPicture>((resolve, reject) => {
        port1.onmessage = ({ data }: MessageEvent<CompressedPicture | null>) => {
          if (data) resolve(data);
          else reject(new Error("A page could not be compressed"));
        };
      });
      const request: CompressRequest = { picture, reply: port2 };
      worker.postMessage(request, [picture, port2]);
      return Promise.race([answer, broken]);
    },
    close: () => worker.terminate(),
  };
}

/** Adds a page of a size in dip that the picture fills. */
function addPicturePage(pdf: PDFDocument, picture: CompressedPicture, width: number, height: number): void {
  const page = pdf.addPage([width * pointsPerDip, height * pointsPerDip]);
  const image = PDFRawStream.of(
    pdf.context.obj({
      Type: "XObject",
      Subtype: "Image",
      Width: picture.width,
      Height: picture.height,
      ColorSpace: "DeviceRGB",
      BitsPerComponent: 8,
      Filter: "FlateDecode",
      // The rows are filtered as in a PNG.
      DecodeParms: { Predictor: 15, Colors: 3, BitsPerComponent: 8, Columns: picture.width },
    }),
    picture.rows,
  );
  page.pushOperators(
    pushGraphicsState(),
    concatTransformationMatrix(width * pointsPerDip, 0, 0, height * pointsPerDip, 0, 0),
    drawObject(page.node.newXObject("Page", pdf.context.register(image))),
    popGraphicsState(),
  );
}

/** The whole document as a PDF, one picture on each page; null when it has no pages. */
export async function pagesToPdf(
  document: BoardDocument,
  color: string,
  grid: GridKind,
  viewWidth: number,
  viewHeight: number,
): Promise<Uint8Array | null> {
  const pages = document.pages.map((page) => ({ page, ...pageSize(page, viewWidth, viewHeight) }));
  if (pages.length === 0) return null;
  const pictures: CompressedPicture[] = [];
  let next = 0;
  const compressors = Array.from({ length: Math.min(workers, pages.length) }, createCompressor);
  try {
    await Promise.all(
      compressors.map(async ({ compress }) => {
        while (next < pages.length) {
          const index = next++;
          const { page, width, height } = pages[index]!;
          pictures[index] = await compress(await renderPage(page, width, height, color, grid));
        }
      }),
    );
  } finally {
    for (const { close } of compressors) close();
  }
  const pdf = await PDFDocument.create();
  for (const [index, { width, height }] of pages.entries()) {
    addPicturePage(pdf, pictures[index]!, width, height);
  }
  return pdf.save({ useObjectStreams: false, objectsPerTick: 5 });
}

/** The name under which a PDF is shared, like "20260305-0907.pdf". */
export function shareFileName(time = new Date()): string {
  return `${minuteStamp(time)}.pdf`;
}
