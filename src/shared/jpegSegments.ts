// The pieces of a JPEG, read without decoding anything: a small file can claim a size that takes gigabytes to open.

import type { Size } from "./size.ts";

export interface JpegSegment {
  marker: number;
  /** Where the marker's own byte stands. */
  at: number;
  /** Something stood between the segment before and this one. Decoders pass over it; no canvas writes it. */
  afterGap: boolean;
}

export const jpegMarkers = {
  baselineFrame: 0xc0,
  progressiveFrame: 0xc2,
  end: 0xd9,
  scan: 0xda,
  quality: 0xdb,
};

/** Cameras write some dozens; a crafted file could hold millions, and the pens would wait while they are read. */
const maxSteps = 4000;

/** Its numbers are read with the high byte first, unless told otherwise. */
export const viewOf = (file: Uint8Array): DataView =>
  new DataView(file.buffer, file.byteOffset, file.byteLength);

/**
 * The segments after the start mark, as a decoder finds them. Throws where the bytes end. Pixels are full of bytes that
 * look like a mark: whoever is after the segments behind them needs more steps, and the time for that.
 */
export function* jpegSegments(file: Uint8Array, most = maxSteps): Generator<JpegSegment> {
  const data = viewOf(file);
  for (let step = 0, end = 2, at = end; step < most; step++) {
    at = file.indexOf(0xff, at) + 1;
    if (at === 0) return;
    const marker = data.getUint8(at);
    if (marker === jpegMarkers.end) return;
    // These have no length. Taken for segments, they could hide the size that a decoder goes by.
    if (marker <= 0x01 || (marker >= 0xd0 && marker <= 0xd9) || marker === 0xff) continue;
    yield { marker, at, afterGap: at !== end + 1 };
    at += 1 + data.getUint16(at + 1);
    end = at;
  }
}

export const jpegFrameSize = (file: Uint8Array, { at }: JpegSegment): Size => ({
  width: viewOf(file).getUint16(at + 6),
  height: viewOf(file).getUint16(at + 4),
});
