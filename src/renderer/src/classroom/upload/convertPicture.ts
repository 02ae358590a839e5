import { type DecodedPng, pngFromUpload } from "../../export/png.ts";

/** Like `pngFromUpload`, but beside the page: a photo takes a second, and people go on writing. */
export function convertPicture(base64: string): Promise<DecodedPng | null> {
  const worker = new Worker(new URL("./pictureWorker.ts", import.meta.url), { type: "module" });
  return new Promise<DecodedPng | null>((resolve) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = (error) => {
      console.error("[upload] no worker", error);
      resolve(pngFromUpload(base64));
    };
    worker.postMessage(base64);
  }).finally(() => worker.terminate());
}
