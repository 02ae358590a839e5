self.onmessage = ({ data: [picture, format] }: MessageEvent<[ImageBitmap, ImageEncodeOptions]>) => {
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  // Through a "2d" context an opaque picture would get an alpha channel, and a PDF could not take it as it is.
  canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(picture);
  canvas.convertToBlob(format).then((file) => self.postMessage(file), reportError);
};
