import { type DecodedPng, pngFromUpload } from "../../document/png.ts";

/**
 * More than a picture of half a 4K screen each way can show. At full size a phone's photo is 15 MB and more of the
 * board's text, and a text of over 512 MB can be neither saved nor read again.
 */
const maxPixels = 3_000_000;

/** Like `pngFromUpload`, but beside the page: a photo takes a second, and people go on writing. */
export function convertPicture(base64: string): Promise<DecodedPng | null> {
  const worker = new Worker(new URL("./pictureWorker.ts", import.meta.url), { type: "module" });
  return new Promise<DecodedPng | null>((resolve) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = (error) => {
      console.error("[upload] no worker", error);
      resolve(pngFromUpload(base64, maxPixels));
    };
    worker.postMessage([base64, maxPixels]);
  }).finally(() => worker.terminate());
}
