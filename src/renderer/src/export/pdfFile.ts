import {
  concatTransformationMatrix,
  drawObject,
  PDFDocument,
  PDFRawStream,
  type PDFRef,
  popGraphicsState,
  pushGraphicsState,
} from "pdf-lib";
import { compressCanvas } from "../document/compressCanvas.ts";

/** A PDF of which every page is one picture. */
interface PdfFile {
  /** Adds a page of a size in dip that shows a JPEG, or what is on the opaque canvas now. */
  addPage(width: number, height: number, picture: HTMLCanvasElement | Uint8Array<ArrayBuffer>): Promise<void>;
  save(): Promise<Uint8Array>;
}

/** A dip is 1/96 of an inch, a point 1/72. */
const pointsPerDip = 72 / 96;
/** Of a PNG, in bytes. */
const signature = 8;
const chunkHead = 8;
const chunkChecksum = 4;

/** Whether its head tells of 8 bits each of red, green and blue, without interlacing. */
function isPlainRgb(png: ArrayBuffer): boolean {
  const [depth, colorType, , , interlace] = new Uint8Array(png, signature + chunkHead + 8, 5);
  return depth === 8 && colorType === 2 && interlace === 0;
}

/** The compressed rows of a PNG, which a PDF takes as they are. */
function rowsOf(png: ArrayBuffer): Promise<Uint8Array> {
  const data = new DataView(png);
  const rows: DataView<ArrayBuffer>[] = [];
  for (let chunk = signature; chunk < data.byteLength; ) {
    const start = chunk + chunkHead;
    const length = data.getUint32(chunk);
    const name = String.fromCharCode(...new Uint8Array(data.buffer, chunk + 4, 4));
    if (name === "IDAT") rows.push(new DataView(data.buffer, start, length));
    chunk = start + length + chunkChecksum;
  }
  return new Blob(rows).bytes();
}

export async function createPdf(): Promise<PdfFile> {
  const pdf = await PDFDocument.create();

  const embedJpeg = async (file: Uint8Array) => (await pdf.embedJpg(file)).ref;

  async function embed(canvas: HTMLCanvasElement): Promise<PDFRef> {
    const { width, height } = canvas;
    const file = await compressCanvas(canvas, "opaque");
    if (file.type === "image/jpeg") return embedJpeg(await file.bytes());
    const png = await file.arrayBuffer();
    // The library takes any other kind, but unpacks it first.
    if (!isPlainRgb(png)) return (await pdf.embedPng(png)).ref;
    const image = pdf.context.obj({
      Type: "XObject",
      Subtype: "Image",
      Width: width,
      Height: height,
      ColorSpace: "DeviceRGB",
      BitsPerComponent: 8,
      Filter: "FlateDecode",
      // The rows are filtered as in a PNG.
      DecodeParms: { Predictor: 15, Colors: 3, BitsPerComponent: 8, Columns: width },
    });
    return pdf.context.register(PDFRawStream.of(image, await rowsOf(png)));
  }

  return {
    async addPage(width, height, shown) {
      const picture = await (shown instanceof Uint8Array ? embedJpeg(shown) : embed(shown));
      const page = pdf.addPage([width * pointsPerDip, height * pointsPerDip]);
      page.pushOperators(
        pushGraphicsState(),
        concatTransformationMatrix(width * pointsPerDip, 0, 0, height * pointsPerDip, 0, 0),
        drawObject(page.node.newXObject("Page", picture)),
        popGraphicsState(),
      );
    },

    // The pictures are compressed already, and the page stays free between a few of them.
    save: () => pdf.save({ useObjectStreams: false, objectsPerTick: 5 }),
  };
}
