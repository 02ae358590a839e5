/** A picture with its rows as both PNG and PDF keep them: three bytes for each pixel, compressed. */
export interface CompressedPicture {
  width: number;
  height: number;
  rows: Uint8Array;
}

export interface CompressRequest {
  picture: ImageBitmap;
  /** Where the CompressedPicture goes; null when it failed. */
  reply: MessagePort;
}

/** Each row begins with the number of its filter; 1 stores every pixel as its difference from the one before. */
function filteredRows({ data, width, height }: ImageData): Uint8Array<ArrayBuffer> {
  const rows = new Uint8Array(height * (1 + 3 * width));
  let end = 0;
  let pixel = 0;
  for (let row = 0; row < height; row++) {
    rows[end++] = 1;
    let red = 0;
    let green = 0;
    let blue = 0;
    for (let column = 0; column < width; column++, pixel += 4) {
      rows[end++] = data[pixel]! - red;
      rows[end++] = data[pixel + 1]! - green;
      rows[end++] = data[pixel + 2]! - blue;
      red = data[pixel]!;
      green = data[pixel + 1]!;
      blue = data[pixel + 2]!;
    }
  }
  return rows;
}

async function compress(picture: ImageBitmap): Promise<CompressedPicture> {
  const { width, height } = picture;
  const surface = new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true })!;
  surface.drawImage(picture, 0, 0);
  picture.close();
  const rows = new Blob([filteredRows(surface.getImageData(0, 0, width, height))]);
  const compressed = rows.stream().pipeThrough(new CompressionStream("deflate"));
  return { width, height, rows: new Uint8Array(await new Response(compressed).arrayBuffer()) };
}

addEventListener("message", async ({ data: { picture, reply } }: MessageEvent<CompressRequest>) => {
  const compressed = await compress(picture).catch(() => null);
  reply.postMessage(compressed, compressed ? [compressed.rows.buffer] : []);
});
