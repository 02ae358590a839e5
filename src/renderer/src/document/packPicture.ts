import { encodeJpeg } from "./jpeg.ts";

/** More bytes to a pixel than a PNG takes for text and drawings; photographs take up to three. */
const mostOfPng = 0.5;
/** On a board nobody can tell it from the photograph, and it takes a tenth of the PNG or less. */
const photograph = { type: "image/jpeg", quality: 0.92 };

/** The side in pixels of the squares that a JPEG packs by themselves. */
const square = 16;
/** How far the colours of neighbours lie apart at the edge of a letter, and how many such edges are no camera's noise. */
const [edge, leastEdges] = [100, 6];

/** How many edges of coloured letters and lines each square has, row by row. */
function countEdges({ data, width, height }: ImageData, columns: number): Uint8Array {
  const pixels = new Uint32Array(data.buffer);
  const counts = new Uint8Array(columns * Math.ceil(height / square));
  // With the row below, every second row tells of level lines too.
  for (let y = 0; y < height - 1; y += 2) {
    const row = columns * Math.floor(y / square);
    for (let column = 0; column < columns; column++) {
      const start = y * width + column * square;
      const end = Math.min(start + square, (y + 1) * width - 1);
      let [falling, rising] = [0, 0];
      let [lastRed, lastBlue, lastRedBelow, lastBlueBelow] = [0, 0, 0, 0];
      for (let at = start; at <= end; at++) {
        const above = pixels[at]!;
        const below = pixels[at + width]!;
        const green = (above >> 8) & 255;
        const greenBelow = (below >> 8) & 255;
        const red = (above & 255) - green;
        const blue = ((above >> 16) & 255) - green;
        const redBelow = (below & 255) - greenBelow;
        const blueBelow = ((below >> 16) & 255) - greenBelow;
        // A line at 45 degrees has no edge along itself, only across.
        if (at > start) {
          if (Math.abs(redBelow - lastRed) > edge || Math.abs(blueBelow - lastBlue) > edge) falling++;
          if (Math.abs(red - lastRedBelow) > edge || Math.abs(blue - lastBlueBelow) > edge) rising++;
        }
        lastRed = red;
        lastBlue = blue;
        lastRedBelow = redBelow;
        lastBlueBelow = blueBelow;
      }
      counts[row + column]! += Math.max(falling, rising);
    }
  }
  return counts;
}

/** The left and top of every square with coloured letters or lines, which would fade in an ordinary JPEG. */
function* coloredLines(image: ImageData): Generator<[left: number, top: number]> {
  const columns = Math.ceil(image.width / square);
  const counts = countEdges(image, columns);
  const isClear = (row: number, column: number) =>
    column >= 0 && column < columns && counts[row * columns + column]! >= leastEdges;
  for (const [index, edges] of counts.entries()) {
    if (edges === 0) continue;
    const [row, column] = [Math.floor(index / columns), index % columns];
    // A line may only cut the corner of a square on its way.
    const near = [row - 1, row, row + 1].some((y) =>
      [column - 1, column, column + 1].some((x) => isClear(y, x)),
    );
    if (near) yield [column * square, row * square];
  }
}

/** A JPEG in which coloured letters and lines stay sharp. */
async function packPhotograph(canvas: OffscreenCanvas): Promise<Blob> {
  const { width, height } = canvas;
  const surface = new OffscreenCanvas(width, height).getContext("2d", {
    alpha: false,
    willReadFrequently: true,
  })!;
  surface.drawImage(canvas, 0, 0);
  const own = surface.getImageData(0, 0, width, height);
  const squares = [...coloredLines(own)];
  const jpeg = await canvas.convertToBlob(photograph);
  if (squares.length === 0) return jpeg;
  // What has been such a JPEG takes hardly more room in one with sharp colours.
  const packed = await createImageBitmap(jpeg);
  surface.drawImage(packed, 0, 0);
  packed.close();
  for (const [left, top] of squares) surface.putImageData(own, 0, 0, left, top, square, square);
  return encodeJpeg(surface.getImageData(0, 0, width, height));
}

/**
 * The picture in the format that suits it: a PNG keeps letters and lines sharp, but a lesson of photographs would grow
 * to gigabytes. A JPEG has no alpha channel.
 */
export async function packPicture(canvas: OffscreenCanvas, isOpaque: () => boolean): Promise<Blob> {
  const png = await canvas.convertToBlob();
  if (png.size <= mostOfPng * canvas.width * canvas.height || !isOpaque()) return png;
  const jpeg = await packPhotograph(canvas);
  return jpeg.size < png.size ? jpeg : png;
}
