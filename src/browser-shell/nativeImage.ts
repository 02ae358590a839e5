/*
 * Turns JPEG and PNG bytes into raw pixels and wraps these in the picture object that the program
 * gets. Cropping makes a new picture with pixels of its own, and encoding happens anew at each
 * call. Unreadable bytes and rectangles that don't fit both end as a picture of zero by zero,
 * which calls itself empty.
 */
import { existsSync } from "node:fs";
import type { NativeImage, Rectangle, Size } from "electron";
import jpeg from "jpeg-js";
import { PNG } from "pngjs";
import type { Part } from "./part.ts";

/** Four bytes a pixel: red, green, blue, opacity. */
export interface Pixels extends Size {
  data: Buffer;
}

export const blankPixels = (width: number, height: number): Pixels => ({
  width,
  height,
  data: Buffer.alloc(width * height * 4),
});

/** Electron reads these two kinds and no other; of anything else it makes an empty picture. */
export function decodePixels(bytes: Buffer): Pixels {
  try {
    // A JPEG file begins with the byte 0xff and a PNG file doesn't, so one byte decides. Whatever
    // is neither makes the PNG reader throw.
    return bytes[0] === 0xff ? jpeg.decode(bytes) : PNG.sync.read(bytes);
  } catch {
    return blankPixels(0, 0);
  }
}

function cropPixels(source: Pixels, { x, y, width, height }: Rectangle): Pixels {
  const inside = x >= 0 && y >= 0 && x + width <= source.width && y + height <= source.height;
  // A rectangle that reaches over the edge isn't cut to fit but gives the empty picture. Fractions
  // would lead to offsets in the middle of a pixel.
  if (!inside || ![x, y, width, height].every(Number.isInteger)) return blankPixels(0, 0);
  const part = blankPixels(width, height);
  for (let row = 0; row < height; row++) {
    // With a source 10 pixels wide, row 1 of a crop at x 2 and y 3 starts at byte ((3 + 1) * 10 +
    // 2) * 4 = 168.
    const start = ((y + row) * source.width + x) * 4;
    source.data.copy(part.data, row * width * 4, start, start + width * 4);
  }
  return part;
}

export function imageOf(pixels: Pixels): NativeImage {
  const { width, height, data } = pixels;
  const empty = width === 0 || height === 0;
  const none = Buffer.alloc(0);
  return {
    isEmpty: () => empty,
    getSize: () => ({ width, height }),
    crop: (rect) => imageOf(cropPixels(pixels, rect)),
    toPNG: () => (empty ? none : PNG.sync.write({ width, height, data } as PNG, { filterType: 1 })),
    toJPEG: (quality) => (empty ? none : jpeg.encode(pixels, quality).data),
  } satisfies Part<NativeImage> as NativeImage;
}

export const nativeImage = {
  /** For icons, which windows here don't show. */
  createFromPath: (file: string) => ({ isEmpty: () => !existsSync(file) }) as NativeImage,
  createFromBuffer: (bytes: Buffer) => imageOf(decodePixels(bytes)),
};
