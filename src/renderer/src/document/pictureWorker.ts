import { packPicture } from "./packPicture.ts";
import { pngFromUpload } from "./png.ts";

self.onmessage = async ({ data: [base64, maxPixels] }: MessageEvent<[base64: string, maxPixels?: number]>) =>
  self.postMessage(await pngFromUpload(base64, maxPixels, packPicture));
