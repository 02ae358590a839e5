import { largestReplyImageSide, maxReplyImageBytes } from "../../shared/chatScripts.ts";
import { jpegFrameSize, jpegMarkers, jpegSegments } from "../../shared/jpegSegments.ts";

export const maxReplyImageUrl = Math.ceil((maxReplyImageBytes * 4) / 3) + 128;
const prefix = "data:image/jpeg;base64,";
/** A canvas writes the frame header within far less. */
const headCharacters = 16_384;

/** Segments that a canvas writes before the frame header: its own notes and the tables of quality. */
const isPreamble = (marker: number) => (marker >= 0xe0 && marker <= 0xef) || marker === jpegMarkers.quality;

function longerSide(head: Buffer): number | null {
  try {
    if (head.readUInt16BE(0) !== 0xffd8) return null;
    for (const segment of jpegSegments(head)) {
      if (segment.afterGap) break;
      if (isPreamble(segment.marker)) continue;
      if (segment.marker !== jpegMarkers.baselineFrame) break;
      const { width, height } = jpegFrameSize(head, segment);
      return Math.max(width, height);
    }
  } catch {
    // It ends before its size.
  }
  return null;
}

/** A page's answer, if it is a JPEG as our script draws them. The page could put in one that takes gigabytes to open. */
export function asReplyJpeg(answer: unknown): string | null {
  if (typeof answer !== "string" || !answer.startsWith(prefix) || answer.length > maxReplyImageUrl)
    return null;
  const head = answer.slice(prefix.length, prefix.length + headCharacters);
  // Node passes over other characters in a way of its own, and would not see the bytes that the board sees.
  const side = /^[A-Za-z\d+/]*={0,2}$/.test(head) ? longerSide(Buffer.from(head, "base64")) : null;
  return side && side <= largestReplyImageSide ? answer : null;
}
