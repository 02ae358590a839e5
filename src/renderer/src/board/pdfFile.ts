import {
  concatTransformationMatrix,
  drawObject,
  PDFDocument,
  PDFRawStream,
  popGraphicsState,
  pushGraphicsState,
} from "pdf-lib";
import type { CompressedPicture, CompressRequest } from "./pdfWorker.ts";

/** A page of a size in dip that one picture fills. */
export interface PdfPage {
  width: number;
  height: number;
  render(): Promise<ImageBitmap>;
}

/** A dip is 1/96 of an inch, a point 1/72. */
const pointsPerDip = 72 / 96;
/** So many pages are in memory at once. */
const workers = 3;

interface Compressor {
  /** Takes the picture over. */
  compress(picture: ImageBitmap): Promise<CompressedPicture>;
  close(): void;
}

/** Compresses on a thread of its own, so that the page stays free for the pen. */
function createCompressor(): Compressor {
  const worker = new Worker(new URL("./pdfWorker.ts", import.meta.url), { type: "module" });
  const broken = new Promise<never>((_, reject) => {
    worker.onerror = ({ message }) => reject(new Error(`Pages cannot be compressed: ${message}`));
  });
  // Heard of by whoever compresses next.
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

async function compressAll(pages: readonly PdfPage[]): Promise<CompressedPicture[]> {
  const pictures: CompressedPicture[] = [];
  const compressors = Array.from({ length: Math.min(workers, pages.length) }, createCompressor);
  let next = 0;
  try {
    await Promise.all(
      compressors.map(async ({ compress }) => {
        while (next < pages.length) {
          const index = next++;
          pictures[index] = await compress(await pages[index]!.render());
        }
      }),
    );
  } finally {
    for (const { close } of compressors) close();
  }
  return pictures;
}

function addPage(pdf: PDFDocument, { width, height }: PdfPage, picture: CompressedPicture): void {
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

/** Renders the pages, a few at a time, into a PDF. */
export async function writePdf(pages: readonly PdfPage[]): Promise<Uint8Array> {
  const pictures = await compressAll(pages);
  const pdf = await PDFDocument.create();
  for (const [index, page] of pages.entries()) addPage(pdf, page, pictures[index]!);
  // The pictures are compressed already, and the page stays free between a few of them.
  return pdf.save({ useObjectStreams: false, objectsPerTick: 5 });
}
