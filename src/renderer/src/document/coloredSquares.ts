import { band, type PictureRows } from "./pictureRows.ts";

/** The side in pixels of the squares that an ordinary JPEG packs by themselves. */
const square = 16;
/** How far the colours of neighbours lie apart at the edge of a letter, and how many such edges are no camera's noise. */
const [edge, leastEdges] = [100, 6];

/** Counts the edges of coloured letters and lines in the first rows of these, for each square. */
function countEdges(pixels: Uint32Array, width: number, counts: Uint8Array): void {
  const rows = Math.min(square, pixels.length / width);
  for (let column = 0; column < counts.length; column++) {
    let [falling, rising] = [0, 0];
    // With the row below, every second row tells of level lines too.
    for (let y = 0; y < rows - 1; y += 2) {
      const start = y * width + column * square;
      const end = Math.min(start + square, (y + 1) * width - 1);
      let [lastRed, lastBlue, lastRedBelow, lastBlueBelow] = [0, 0, 0, 0];
      for (let at = start; at <= end; at++) {
        const above = pixels[at]!;
        const below = pixels[at + width]!;
        const green = (above >> 8) & 255;
        const greenBelow = (below >> 8) & 255;
        const red = (above & 255) - green;
        const blue = ((above >> 16) & 255) - green;
        const redBelow = (below & 255) - greenBelow;
        const blueBelow = ((below >> 16) & 255) - greenBelow;
        // A line at 45 degrees has no edge along itself, only across.
        if (at > start) {
          if (Math.abs(redBelow - lastRed) > edge || Math.abs(blueBelow - lastBlue) > edge) falling++;
          if (Math.abs(red - lastRedBelow) > edge || Math.abs(blue - lastBlueBelow) > edge) rising++;
        }
        lastRed = red;
        lastBlue = blue;
        lastRedBelow = redBelow;
        lastBlueBelow = blueBelow;
      }
    }
    counts[column] = Math.max(falling, rising);
  }
}

/** Answers whether coloured letters or lines are at a pixel, which would fade in an ordinary JPEG; null if nowhere. */
export async function findColoredLines(
  picture: PictureRows,
): Promise<((x: number, y: number) => boolean) | null> {
  const { width, height } = picture;
  const columns = Math.ceil(width / square);
  const counts = new Uint8Array(columns * Math.ceil(height / square));
  for (let top = 0; top < height; top += band) {
    const pixels = new Uint32Array((await picture.read(top)).buffer, 0, width * Math.min(band, height - top));
    for (let y = 0; y * width < pixels.length; y += square) {
      const first = ((top + y) / square) * columns;
      countEdges(pixels.subarray(y * width), width, counts.subarray(first, first + columns));
    }
  }
  if (!counts.some((edges) => edges >= leastEdges)) return null;

  const isClear = (row: number, column: number) =>
    column >= 0 && column < columns && counts[row * columns + column]! >= leastEdges;
  return (x, y) => {
    const [row, column] = [Math.floor(y / square), Math.floor(x / square)];
    if (counts[row * columns + column] === 0) return false;
    // A line may only cut the corner of a square on its way.
    return [row - 1, row, row + 1].some((near) =>
      [column - 1, column, column + 1].some((beside) => isClear(near, beside)),
    );
  };
}
