import { pngFromUpload } from "./png.ts";

self.onmessage = async ({ data }: MessageEvent<Parameters<typeof pngFromUpload>>) =>
  self.postMessage(await pngFromUpload(...data));
