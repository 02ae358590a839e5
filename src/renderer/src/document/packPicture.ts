import { findColoredLines } from "./coloredSquares.ts";
import { createJpeg } from "./jpeg.ts";
import { band, type PictureRows, withPictureRows } from "./pictureRows.ts";

/** More bytes to a pixel than a PNG takes for text and drawings; photographs take up to three. */
const mostOfPng = 0.5;
/** On a board nobody can tell it from the photograph, and it takes a tenth of the PNG or less. */
const photograph = { type: "image/jpeg", quality: 0.92 };

/** Of so many rows each, so many are packed to guess how large the whole PNG gets, and in so many places at least. */
const [sampleStep, sampleRows, leastSamples] = [256, 8, 4];
/** Smaller pictures are packed at once, in pixels. */
const leastToGuess = 2 ** 20;
/** How many times as large as the PNG the guess may be. */
const guessError = 1.5;

/** About how many bytes the picture takes as a PNG; 0 when it is small. */
async function guessPng({ width, height, read }: PictureRows): Promise<number> {
  if (width * height < leastToGuess) return 0;
  const count = Math.max(leastSamples, Math.round(height / sampleStep));
  // At uneven distances, or what a drawing repeats would count too much or not at all.
  const tops = Array.from({ length: count }, (_, index) =>
    Math.floor(((index + ((0.618 * index) % 1)) * height) / count),
  );
  const sample = new OffscreenCanvas(width, tops.length * sampleRows);
  const surface = sample.getContext("2d", { alpha: false, willReadFrequently: true })!;
  for (const [index, top] of tops.entries()) {
    surface.putImageData(new ImageData(await read(top, sampleRows), width), 0, index * sampleRows);
  }
  const { size } = await sample.convertToBlob();
  return (size / sample.height) * height;
}

async function isOpaque({ height, hasAlpha, read }: PictureRows): Promise<boolean> {
  for (let top = 0; hasAlpha && top < height; top += band) {
    const rows = await read(top);
    for (let alpha = 3; alpha < rows.length; alpha += 4) if (rows[alpha] !== 255) return false;
  }
  return true;
}

/** A JPEG in which coloured letters and lines stay sharp. */
async function packPhotograph(canvas: OffscreenCanvas, picture: PictureRows): Promise<Blob> {
  const hasLine = await findColoredLines(picture);
  if (!hasLine) return canvas.convertToBlob(photograph);
  const jpeg = createJpeg(picture.width, picture.height);
  for (let top = 0; top < picture.height; top += band) {
    jpeg.add(await picture.read(top), (x, y) => hasLine(x, top + y));
  }
  return jpeg.finish();
}

/**
 * The picture in the format that suits it: a PNG keeps letters and lines sharp, but a lesson of photographs would grow
 * to gigabytes. A JPEG has no alpha channel.
 */
export function packPicture(canvas: OffscreenCanvas): Promise<Blob> {
  return withPictureRows(canvas, async (picture) => {
    const guess = await guessPng(picture);
    let png: Promise<Blob> | undefined;
    const packPng = () => {
      png ??= canvas.convertToBlob();
      return png;
    };
    // Of a photograph a PNG takes several times as long as its JPEG.
    const pngTakesMoreThan = async (size: number) =>
      size * guessError < guess || size < (await packPng()).size;

    const suitsPng = !(await pngTakesMoreThan(mostOfPng * picture.width * picture.height));
    if (suitsPng || !(await isOpaque(picture))) return packPng();
    const jpeg = await packPhotograph(canvas, picture);
    return (await pngTakesMoreThan(jpeg.size)) ? jpeg : packPng();
  });
}
