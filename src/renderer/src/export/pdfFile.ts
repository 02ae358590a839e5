import {
  concatTransformationMatrix,
  drawObject,
  PDFDocument,
  PDFRawStream,
  popGraphicsState,
  pushGraphicsState,
} from "pdf-lib";

/** A PDF of which every page is one picture. */
export interface PdfFile {
  /** Adds a page of a size in dip that shows what is on the canvas now, which has to be opaque. */
  addPage(width: number, height: number, canvas: HTMLCanvasElement): Promise<void>;
  save(): Promise<Uint8Array>;
}

/** A dip is 1/96 of an inch, a point 1/72. */
const pointsPerDip = 72 / 96;
/** Of a PNG, in bytes. */
const signature = 8;
const chunkHead = 8;
const chunkChecksum = 4;

/** The browser compresses while the page is idle, so that it stays free for the pen. */
function encode(canvas: HTMLCanvasElement): Promise<Blob> {
  return new Promise((resolve, reject) => {
    canvas.toBlob((png) => {
      if (png) resolve(png);
      else reject(new Error("A page could not be compressed"));
    });
  });
}

/** The compressed rows of a PNG, which a PDF takes as they are. */
async function rowsOf(png: Blob): Promise<Uint8Array> {
  const data = new DataView(await png.arrayBuffer());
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
  return {
    async addPage(width, height, canvas) {
      const image = pdf.context.obj({
        Type: "XObject",
        Subtype: "Image",
        Width: canvas.width,
        Height: canvas.height,
        ColorSpace: "DeviceRGB",
        BitsPerComponent: 8,
        Filter: "FlateDecode",
        // The rows are filtered as in a PNG.
        DecodeParms: { Predictor: 15, Colors: 3, BitsPerComponent: 8, Columns: canvas.width },
      });
      const picture = pdf.context.register(PDFRawStream.of(image, await rowsOf(await encode(canvas))));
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
