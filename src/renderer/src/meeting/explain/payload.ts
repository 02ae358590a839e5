import { compressCanvas } from "../../document/compressCanvas.ts";
import { openPicture, rawBase64 } from "../../document/png.ts";

/** The longest picture that the host takes, in characters. */
const explainPayloadMax = 12_000_000;
const firstSide = 1600;
const leastSide = 320;
const passes = 6;

/** The cut-out in Base64: as it is, or as a smaller JPEG on white when it is too long. Empty when nothing helps. */
export async function explainPayload(dataUrl: string, limit = explainPayloadMax): Promise<string> {
  const raw = rawBase64(dataUrl);
  if (raw.length <= limit) return raw;
  const picture = await openPicture(raw);
  try {
    const long = Math.max(picture.width, picture.height);
    let side = Math.min(long, firstSide);
    for (let pass = 0; pass < passes; pass++) {
      const scaled = (length: number) => Math.max(1, Math.round((length * side) / long));
      const canvas = new OffscreenCanvas(scaled(picture.width), scaled(picture.height));
      const surface = canvas.getContext("2d")!;
      surface.fillStyle = "#ffffff";
      surface.fillRect(0, 0, canvas.width, canvas.height);
      surface.drawImage(picture, 0, 0, canvas.width, canvas.height);
      const jpeg = await compressCanvas(canvas, { type: "image/jpeg", quality: 0.82 });
      const base64 = (await jpeg.bytes()).toBase64();
      if (base64.length <= limit) return base64;
      side = Math.max(leastSide, Math.round(side * 0.7));
    }
    return "";
  } finally {
    picture.close();
  }
}
