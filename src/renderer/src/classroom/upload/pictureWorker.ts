import { pngFromUpload } from "../../export/png.ts";

self.onmessage = async ({ data }: MessageEvent<string>) => self.postMessage(await pngFromUpload(data));
