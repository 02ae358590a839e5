/**
 * What an opaque canvas shows now, as a PNG. A worker compresses it: the page itself does so only when it is idle,
 * and in a lesson it may not be for a second, picture after picture.
 */
export async function opaquePng(canvas: HTMLCanvasElement | OffscreenCanvas): Promise<Blob> {
  const picture = await createImageBitmap(canvas);
  const worker = new Worker(new URL("./pngWorker.ts", import.meta.url), { type: "module" });
  return new Promise<Blob>((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = () => reject(new Error("A picture could not be compressed"));
    worker.postMessage(picture, [picture]);
  }).finally(() => worker.terminate());
}
