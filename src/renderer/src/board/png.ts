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
  const characters = atob(base64);
  const bytes = new Uint8Array(characters.length);
  for (let index = 0; index < bytes.length; index++) bytes[index] = characters.charCodeAt(index);
  return new Blob([bytes]);
}

function base64FromBlob(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(rawBase64(String(reader.result)));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}

/** Any picture that the browser reads as a PNG; null when it reads none. */
export async function pngFromUpload(base64: string): Promise<DecodedPng | null> {
  try {
    const picture = await createImageBitmap(blobFromBase64(base64));
    const { width, height } = picture;
    const canvas = new OffscreenCanvas(width, height);
    canvas.getContext("2d")!.drawImage(picture, 0, 0);
    picture.close();
    return { pngBase64: await base64FromBlob(await canvas.convertToBlob()), width, height };
  } catch {
    return null;
  }
}
