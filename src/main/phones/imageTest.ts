// Tells pictures that the board can show from all else. The platform's decoder would hold the host, and every pen with
// it, for as long as a photo takes, so the files are walked instead.

import { setImmediate as breathe } from "node:timers/promises";
import { createInflate } from "node:zlib";
import { jpegFrameSize, jpegMarkers, jpegSegments } from "../jpegSegments.ts";

/** A 64-megapixel photo passes. A small file can claim any size, and the page needs four bytes for each pixel. */
const maxPixels = 2 ** 26;
/** Far more than a picture has before or between its pixels; a crafted file could hold millions. */
const maxPieces = 10_000;
const searchedBytes = 2 ** 18;
const pngSignature = "\x89PNG\r\n\x1a\n";
const pngData = 0x49444154;
const pngEnd = 0x49454e44;
/** By a PNG's colour type. */
const pngChannels: Record<number, number> = { 0: 1, 2: 3, 3: 1, 4: 2, 6: 4 };

const fits = (width: number, height: number) => width * height <= maxPixels;

export async function imageOk(file: Buffer): Promise<boolean> {
  if (file.length < 12) return false;
  const start = file.toString("latin1", 0, 12);
  try {
    if (start.startsWith("\xff\xd8\xff")) return await jpegOk(file);
    if (start.startsWith(pngSignature)) return await pngOk(file);
    if (/^GIF8[79]a/.test(start)) return gifFits(file);
    return /^RIFF.{4}WEBP/s.test(start) && webpFits(file);
  } catch {
    // It ends in the middle of something, or its pixels can't be unpacked.
    return false;
  }
}

/** A file full of half marks takes long to search. */
async function hasEndMark(file: Buffer, from: number): Promise<boolean> {
  for (let at = from; at < file.length; at += searchedBytes) {
    if (file.subarray(at, at + searchedBytes + 1).includes("\xff\xd9", 0, "latin1")) return true;
    await breathe();
  }
  return false;
}

/** Has a size, and pixels up to their end mark. */
async function jpegOk(file: Buffer): Promise<boolean> {
  let sized = false;
  for (const segment of jpegSegments(file)) {
    const { marker, at } = segment;
    if (marker === jpegMarkers.scan) return sized && hasEndMark(file, at);
    if (marker >= jpegMarkers.baselineFrame && marker <= jpegMarkers.progressiveFrame) {
      const { width, height } = jpegFrameSize(file, segment);
      if (width * height === 0 || !fits(width, height)) break;
      sized = true;
    }
  }
  return false;
}

/** Has a size, and data that unpacks to as many pixels. */
async function pngOk(file: Buffer): Promise<boolean> {
  if (file.toString("latin1", 12, 16) !== "IHDR") return false;
  const [width, height] = [file.readUInt32BE(16), file.readUInt32BE(20)];
  const bits = file.readUInt8(24) * (pngChannels[file.readUInt8(25)] ?? 0);
  if (width * height * bits === 0 || bits > 64 || !fits(width, height)) return false;

  const packed = Buffer.allocUnsafe(file.length);
  let packedLength = 0;
  for (let piece = 0, at = pngSignature.length; ; piece++) {
    if (piece === maxPieces) return false;
    const length = file.readUInt32BE(at);
    const type = file.readUInt32BE(at + 4);
    if (type === pngEnd) break;
    if (type === pngData) packedLength += file.copy(packed, packedLength, at + 8, at + 8 + length);
    at += length + 12;
  }

  // Each row begins with its filter. An interlaced picture has a few more of them.
  let missing = height * (1 + Math.ceil((width * bits) / 8));
  for await (const pixels of createInflate({ chunkSize: 2 ** 18 }).end(packed.subarray(0, packedLength))) {
    missing -= pixels.length;
    if (missing <= 0) return true;
  }
  return false;
}

/** Decoders widen the picture to hold its first frame, whatever size the file begins with. */
function gifFits(file: Buffer): boolean {
  const [width, height] = [file.readUInt16LE(6), file.readUInt16LE(8)];
  const flags = file.readUInt8(10);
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
  const end = (start: number) => file.readUInt16LE(start) + file.readUInt16LE(start + 4);
  return fits(Math.max(width, end(at + 1)), Math.max(height, end(at + 3)));
}

function webpFits(file: Buffer): boolean {
  if (file.length < 30) return true;
  switch (file.toString("latin1", 12, 16)) {
    case "VP8X":
      return fits(file.readUIntLE(24, 3) + 1, file.readUIntLE(27, 3) + 1);
    case "VP8 ":
      return fits(file.readUInt16LE(26) & 0x3fff, file.readUInt16LE(28) & 0x3fff);
    case "VP8L": {
      const size = file.readUInt32LE(21);
      return fits((size & 0x3fff) + 1, ((size >> 14) & 0x3fff) + 1);
    }
    default:
      return true;
  }
}
