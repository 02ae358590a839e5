import { pictureFits, scansFit } from "../../../shared/pictureFits.ts";
import { withTimeout } from "../../../shared/withTimeout.ts";

/** A picture from outside, converted for a page. */
export interface DecodedPng {
  /** Without a "data:" prefix. A photograph may be a JPEG: whoever decodes a page's pictures goes by their bytes. */
  pngBase64: string;
  width: number;
  height: number;
}

/** The text after the comma of a "data:" address, any other text unchanged. */
export function rawBase64(text: string): string {
  return text.startsWith("data:") ? text.slice(text.indexOf(",") + 1) : text;
}

/** Far more than any photo takes. */
const decodeMs = 10_000;

/**
 * Decodes a picture's text. Fails for what is none, and for one that would fill the memory or take for ever: whoever
 * waits for a picture may rely on an answer.
 */
export async function openPicture(text: string): Promise<ImageBitmap> {
  const file = Uint8Array.fromBase64(rawBase64(text));
  if (!pictureFits(file) || !scansFit(file)) throw new Error("No picture, or too large");
  const decoding = createImageBitmap(new Blob([file]));
  return withTimeout(decoding, decodeMs).catch((error) => {
    decoding.then(
      (late) => late.close(),
      () => {},
    );
    throw error;
  });
}

/**
 * Any picture that the browser reads as a PNG; null when it reads none. One with more pixels than `maxPixels` is made
 * coarser, and is still told with its own size.
 */
export async function pngFromUpload(
  base64: string,
  maxPixels = Infinity,
  pack = (canvas: OffscreenCanvas) => canvas.convertToBlob(),
): Promise<DecodedPng | null> {
  try {
    const picture = await openPicture(base64);
    const { width, height } = picture;
    const scale = Math.min(1, Math.sqrt(maxPixels / (width * height)));
    const canvas = new OffscreenCanvas(Math.ceil(width * scale), Math.ceil(height * scale));
    // In main memory, where it is read faster than from the graphics card.
    const surface = canvas.getContext("2d", { willReadFrequently: true })!;
    surface.imageSmoothingQuality = "high";
    surface.drawImage(picture, 0, 0, canvas.width, canvas.height);
    picture.close();
    const file = await pack(canvas);
    return { pngBase64: (await file.bytes()).toBase64(), width, height };
  } catch {
    return null;
  }
}
