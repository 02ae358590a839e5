// The size that a picture's file claims, read without decoding anything: a small file can claim one that takes gigabytes.

import { type JpegSegment, jpegFrameSize, jpegMarkers, jpegSegments, viewOf } from "./jpegSegments.ts";

/** A 64-megapixel photo passes. Whoever opens a picture needs four bytes for each pixel. */
const maxPixels = 2 ** 26;
/** Far more than a picture has before or between its pixels; a crafted file could hold millions. */
export const maxPieces = 10_000;

/** A decoder goes over all pixels for each scan of a JPEG. Programs write eighteen at most. */
const maxScannedPixels = 20 * maxPixels;

const fits = (width: number, height: number) => width * height <= maxPixels;

/** False also for what is none of the kinds that the board shows. Throws for a file that ends before its size. */
export function pictureFits(file: Uint8Array): boolean {
  const data = viewOf(file);
  const start = String.fromCharCode(...file.subarray(0, 16));
  if (start.startsWith("\xff\xd8\xff")) return jpegFits(file);
  if (start.startsWith("\x89PNG\r\n\x1a\n")) {
    return start.endsWith("IHDR") && fits(data.getUint32(16), data.getUint32(20));
  }
  if (/^GIF8[79]a/.test(start)) return gifFits(file, data);
  return /^RIFF.{4}WEBP/s.test(start) && webpFits(start.slice(12), data);
}

const isFrame = ({ marker }: JpegSegment) =>
  marker >= jpegMarkers.baselineFrame && marker <= jpegMarkers.progressiveFrame;

function jpegFits(file: Uint8Array): boolean {
  let sized = false;
  for (const segment of jpegSegments(file)) {
    if (segment.marker === jpegMarkers.scan) return sized;
    if (isFrame(segment)) {
      const { width, height } = jpegFrameSize(file, segment);
      if (width * height === 0 || !fits(width, height)) break;
      sized = true;
    }
  }
  return false;
}

/**
 * False for a JPEG whose scans would keep a decoder busy for minutes; nothing can stop one that has begun. This looks
 * through the whole file, which may take too long for the host.
 */
export function scansFit(file: Uint8Array): boolean {
  let [pixels, scanned] = [0, 0];
  try {
    for (const segment of file[0] === 0xff ? jpegSegments(file, Infinity) : []) {
      if (isFrame(segment)) {
        const { width, height } = jpegFrameSize(file, segment);
        pixels = width * height;
      } else if (segment.marker === jpegMarkers.scan) scanned += pixels;
      if (scanned > maxScannedPixels) return false;
    }
  } catch {
    // It was cut short, and has no more of them.
  }
  return true;
}

/** Decoders widen the picture to hold its first frame, whatever size the file begins with. */
function gifFits(file: Uint8Array, data: DataView): boolean {
  const number = (at: number) => data.getUint16(at, true);
  const [width, height] = [number(6), number(8)];
  const flags = data.getUint8(10);
  let at = 13 + (flags & 0x80 ? 6 << (flags & 7) : 0);
  // Comments and the like, each a chain of blocks up to an empty one.
  let pieces = 0;
  while (file[at] === 0x21) {
    at += 2;
    for (let length: number | undefined; length !== 0; at += length + 1) {
      if (pieces++ === maxPieces) return false;
      length = file[at] ?? 0;
    }
  }
  if (file[at] !== 0x2c || at + 9 > file.length) return fits(width, height);
  const end = (start: number) => number(start) + number(start + 4);
  return fits(Math.max(width, end(at + 1)), Math.max(height, end(at + 3)));
}

function webpFits(kind: string, data: DataView): boolean {
  if (data.byteLength < 30) return true;
  const number = (at: number) => data.getUint32(at, true);
  switch (kind) {
    case "VP8X":
      return fits((number(24) & 0xffffff) + 1, (number(26) >>> 8) + 1);
    case "VP8 ":
      return fits(number(26) & 0x3fff, (number(26) >>> 16) & 0x3fff);
    case "VP8L":
      return fits((number(21) & 0x3fff) + 1, ((number(21) >>> 14) & 0x3fff) + 1);
    default:
      return true;
  }
}
