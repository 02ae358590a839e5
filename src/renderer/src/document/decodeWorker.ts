/*
 * Decodes one picture text per message and answers through the port sent along.
 */
import { decodePicture } from "./decodePicture.ts";

self.onmessage = async ({ data, ports: [answer] }: MessageEvent<string>) => {
  const sizes = await decodePicture(data).catch(() => undefined);
  // Naming one bitmap twice as transferable would throw, and small pictures have full === small.
  answer!.postMessage(sizes, sizes ? [...new Set([sizes.full, sizes.small])] : []);
};
