import { encodeJpeg } from "./jpeg.ts";

/** More bytes to a pixel than a PNG takes for text and drawings; photographs take up to three. */
const mostOfPng = 0.5;
/** On a board nobody can tell it from the photograph, and it takes a tenth of the PNG or less. */
const photograph = { type: "image/jpeg", quality: 0.92 };

/** The side in pixels of the squares that a JPEG packs by themselves. */
const square = 16;
/** How far the colours of neighbours lie apart at the edge of a letter, and how many such edges are no camera's noise. */
const [edge, leastEdges] = [100, 6];

/** The left and top of every square with coloured letters or lines, which would fade in an ordinary JPEG. */
function* coloredLines({ data, width, height }: ImageData): Generator<[left: number, top: number]> {
  const next = 4 * (width + 1);
  for (let top = 0; top < height; top += square) {
    for (let left = 0; left < width; left += square) {
      let edges = 0;
      // With its neighbour across, every second row tells of upright and of level lines.
      for (let y = top; y < Math.min(top + square, height - 1); y += 2) {
        const end = 4 * (y * width + Math.min(left + square, width - 1));
        for (let at = 4 * (y * width + left); at < end; at += 4) {
          const green = data[at + 1]! - data[at + next + 1]!;
          const red = data[at]! - data[at + next]! - green;
          const blue = data[at + 2]! - data[at + next + 2]! - green;
          if (red > edge || red < -edge || blue > edge || blue < -edge) edges++;
        }
      }
      if (edges >= leastEdges) yield [left, top];
    }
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
