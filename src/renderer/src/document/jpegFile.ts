import type { Size } from "../../../shared/size.ts";
import { rawBase64 } from "./png.ts";

/** The parts of a file before its pixels, by their second byte. */
const [frame, scan, profile, ...plain] = [0xc0, 0xda, 0xe2, 0xe0, 0xdb, 0xc4];

/**
 * The file behind a picture's text, if it is a JPEG that every program shows as the board does, with at least so many
 * pixels and no longer side than the last. Others may be turned by what a camera noted in them, or have colors of their
 * own, and not every program smooths a picture that it enlarges.
 */
export function plainJpeg(
  picture: string,
  least: Size,
  maxSide: number,
): Uint8Array<ArrayBuffer> | undefined {
  const base64 = rawBase64(picture);
  // What every JPEG begins with.
  if (!base64.startsWith("/9j/")) return undefined;
  let file: Uint8Array<ArrayBuffer>;
  try {
    file = Uint8Array.fromBase64(base64);
  } catch {
    return undefined;
  }
  const data = new DataView(file.buffer);
  const isWhole = data.getUint16(file.length - 2) === 0xffd9;
  let fits = false;
  for (let at = 2; at + 10 < file.length; at += 2 + data.getUint16(at + 2)) {
    const marker = data.getUint16(at) & 255;
    if (marker === scan) return fits ? file : undefined;
    if (marker === frame) {
      const [height, width] = [data.getUint16(at + 5), data.getUint16(at + 7)];
      const [depth, colors, firstColor] = [file[at + 4], file[at + 9], file[at + 10]];
      const isSized = width >= least.width && height >= least.height && Math.max(width, height) <= maxSide;
      fits = isWhole && isSized && depth === 8 && colors === 3 && firstColor === 1;
    } else if (marker === profile) {
      // The browser writes into each file that its colors are the usual ones.
      const words = new TextDecoder("latin1").decode(file.subarray(at + 4, at + 2 + data.getUint16(at + 2)));
      if (!words.replaceAll("\0", "").includes("sRGB")) return undefined;
    } else if (!plain.includes(marker)) return undefined;
  }
  return undefined;
}
