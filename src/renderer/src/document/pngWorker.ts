self.onmessage = ({ data: picture }: MessageEvent<ImageBitmap>) => {
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  // Through a "2d" context the PNG would get an alpha channel, and a PDF could not take it as it is.
  canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(picture);
  canvas.convertToBlob().then((png) => self.postMessage(png), reportError);
};
