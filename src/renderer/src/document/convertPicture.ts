import { packPicture } from "./packPicture.ts";
import { type DecodedPng, pngFromUpload } from "./png.ts";

/**
 * Like `pngFromUpload`, in the format that suits the picture, and beside the page: a photo takes a second, and people
 * go on writing.
 */
export function convertPicture(base64: string, maxPixels?: number): Promise<DecodedPng | null> {
  const worker = new Worker(new URL("./pictureWorker.ts", import.meta.url), { type: "module" });
  return new Promise<DecodedPng | null>((resolve) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = (error) => {
      console.error("[picture] no worker", error);
      resolve(pngFromUpload(base64, maxPixels, packPicture));
    };
    worker.postMessage([base64, maxPixels]);
  }).finally(() => worker.terminate());
}
