// Tells pictures that the board can show from all else. The platform's decoder would hold the host, and every pen with
// it, for as long as a photo takes, so the files are walked instead.

import { setImmediate as breathe } from "node:timers/promises";
import { createInflate } from "node:zlib";
import { jpegMarkers, jpegSegments } from "../../shared/jpegSegments.ts";
import { maxPieces, pictureFits } from "../../shared/pictureFits.ts";

const searchedBytes = 2 ** 18;
const pngStart = 8;
const pngData = 0x49444154;
const pngEnd = 0x49454e44;
/** By a PNG's colour type. */
const pngChannels: Record<number, number> = { 0: 1, 2: 3, 3: 1, 4: 2, 6: 4 };

export async function imageOk(file: Buffer): Promise<boolean> {
  if (file.length < 12) return false;
  try {
    if (!pictureFits(file)) return false;
    if (file[0] === 0xff) return await jpegIsWhole(file);
    return file[0] !== 0x89 || (await pngIsWhole(file));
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

/** Has pixels up to their end mark. */
async function jpegIsWhole(file: Buffer): Promise<boolean> {
  for (const { marker, at } of jpegSegments(file)) {
    if (marker === jpegMarkers.scan) return hasEndMark(file, at);
  }
  return false;
}

/** Has a size, and data that unpacks to as many pixels. */
async function pngIsWhole(file: Buffer): Promise<boolean> {
  const [width, height] = [file.readUInt32BE(16), file.readUInt32BE(20)];
  const bits = file.readUInt8(24) * (pngChannels[file.readUInt8(25)] ?? 0);
  if (width * height * bits === 0 || bits > 64) return false;

  const packed = Buffer.allocUnsafe(file.length);
  let packedLength = 0;
  for (let piece = 0, at = pngStart; ; piece++) {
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
