import { decodePicture } from "./decodePicture.ts";
import type { Sizes } from "./imageCache.ts";

/** Kept, since its start takes longer than a picture. */
let worker: Worker | undefined;
/** Decodes here what the worker was asked for, when there is none after all. */
const helpers = new Set<() => void>();

function startWorker(): Worker {
  const started = new Worker(new URL("./decodeWorker.ts", import.meta.url), { type: "module" });
  started.onerror = (error) => {
    console.error("[picture] no worker", error);
    worker = undefined;
    for (const help of helpers) help();
  };
  return started;
}

/** Decodes beside the page: reading the text of a large slide alone would hold up people who write. */
export function decodeBeside(data: string): Promise<Sizes<ImageBitmap>> {
  worker ??= startWorker();
  const { port1, port2 } = new MessageChannel();
  let help = () => {};
  const answer = new Promise<Sizes<ImageBitmap>>((resolve, reject) => {
    help = () => resolve(decodePicture(data));
    port1.onmessage = ({ data: sizes }: MessageEvent<Sizes<ImageBitmap> | undefined>) =>
      sizes ? resolve(sizes) : reject(new Error("No picture"));
  });
  helpers.add(help);
  worker.postMessage(data, [port2]);
  return answer.finally(() => {
    helpers.delete(help);
    port1.close();
  });
}
