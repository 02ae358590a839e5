/** A picture from outside, converted for a page. */
export interface DecodedPng {
  /** Without a "data:" prefix. */
  pngBase64: string;
  width: number;
  height: number;
}

/** The text after the comma of a "data:" address, any other text unchanged. */
export function rawBase64(text: string): string {
  return text.startsWith("data:") ? text.slice(text.indexOf(",") + 1) : text;
}

export function blobFromBase64(base64: string): Blob {
  return new Blob([Uint8Array.fromBase64(base64)]);
}

/** Any picture that the browser reads as a PNG; null when it reads none. */
export async function pngFromUpload(base64: string): Promise<DecodedPng | null> {
  try {
    const picture = await createImageBitmap(blobFromBase64(base64));
    const { width, height } = picture;
    const canvas = new OffscreenCanvas(width, height);
    canvas.getContext("2d")!.drawImage(picture, 0, 0);
    picture.close();
    const png = await canvas.convertToBlob();
    return { pngBase64: (await png.bytes()).toBase64(), width, height };
  } catch {
    return null;
  }
}
