/*
 * Decodes an upload off the page's thread and posts back the result.
 */
import { pngFromUpload } from "../../export/png.ts";

self.onmessage = async ({ data }: MessageEvent<Parameters<typeof pngFromUpload>>) =>
  self.postMessage(await pngFromUpload(...data));
