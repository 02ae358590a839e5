import { createJobQueue } from "../../../shared/jobQueue.ts";

const inTurn = createJobQueue();
/** Kept, since its start takes longer than a picture. */
let worker: Worker | undefined;

function compress(picture: ImageBitmap, format: ImageEncodeOptions | "opaque"): Promise<Blob> {
  worker ??= new Worker(new URL("./compressWorker.ts", import.meta.url), { type: "module" });
  const running = worker;
  return new Promise((resolve, reject) => {
    running.onmessage = ({ data }) => resolve(data);
    running.onerror = () => {
      running.terminate();
      worker = undefined;
      reject(new Error("A picture could not be compressed"));
    };
    running.postMessage([picture, format], [picture]);
  });
}

/**
 * What a canvas shows now, as a PNG unless another format is named; "opaque" stands for the one that suits a picture
 * without transparent places. A worker compresses it: the page itself does so only when it is idle, and late in a long
 * session it may not be for a second, picture after picture.
 */
export async function compressCanvas(
  canvas: HTMLCanvasElement | OffscreenCanvas,
  format: ImageEncodeOptions | "opaque" = {},
): Promise<Blob> {
  const picture = await createImageBitmap(canvas);
  return inTurn(() => compress(picture, format));
}
