/** More bytes to a pixel than a PNG takes for text and drawings; photographs take up to three. */
const mostOfPng = 0.5;
/** On a board nobody can tell it from the photograph, and it takes a tenth of the PNG or less. */
const photograph = { type: "image/jpeg", quality: 0.92 };

/**
 * The picture in the format that suits it: a PNG keeps letters and lines sharp, but a lesson of photographs would grow
 * to gigabytes. A JPEG has no alpha channel.
 */
export async function packPicture(canvas: OffscreenCanvas, isOpaque: () => boolean): Promise<Blob> {
  const png = await canvas.convertToBlob();
  if (png.size <= mostOfPng * canvas.width * canvas.height || !isOpaque()) return png;
  const jpeg = await canvas.convertToBlob(photograph);
  return jpeg.size < png.size ? jpeg : png;
}
