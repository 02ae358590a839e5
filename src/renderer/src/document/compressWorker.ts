import { packPicture } from "./packPicture.ts";

self.onmessage = ({
  data: [picture, format],
}: MessageEvent<[ImageBitmap, ImageEncodeOptions | "opaque"]>) => {
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  // Through a "2d" context an opaque picture would get an alpha channel, and a PDF could not take it as it is.
  canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(picture);
  const file = format === "opaque" ? packPicture(canvas) : canvas.convertToBlob(format);
  file.then((packed) => self.postMessage(packed), reportError);
};
