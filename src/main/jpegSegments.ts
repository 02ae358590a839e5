// The header of a JPEG, read without decoding anything: a small file can claim a size that takes gigabytes to open.

import type { Size } from "../shared/size.ts";

interface JpegSegment {
  marker: number;
  /** Where the marker's own byte stands. */
  at: number;
  /** Something stood between the segment before and this one. Decoders pass over it; no canvas writes it. */
  afterGap: boolean;
}

export const jpegMarkers = { baselineFrame: 0xc0, progressiveFrame: 0xc2, scan: 0xda, quality: 0xdb };

/** Cameras write some dozens; a crafted file could hold millions, and the pens would wait while they are read. */
const maxSteps = 4000;

/** The segments after the start mark, as a decoder finds them. Throws where the bytes end. */
export function* jpegSegments(file: Buffer): Generator<JpegSegment> {
  for (let step = 0, end = 2, at = end; step < maxSteps; step++) {
    at = file.indexOf(0xff, at) + 1;
    if (at === 0) return;
    const marker = file.readUInt8(at);
    // These have no length. Taken for segments, they could hide the size that a decoder goes by.
    if (marker <= 0x01 || (marker >= 0xd0 && marker <= 0xd9) || marker === 0xff) continue;
    yield { marker, at, afterGap: at !== end + 1 };
    at += 1 + file.readUInt16BE(at + 1);
    end = at;
  }
}

export const jpegFrameSize = (file: Buffer, { at }: JpegSegment): Size => ({
  width: file.readUInt16BE(at + 6),
  height: file.readUInt16BE(at + 4),
});
