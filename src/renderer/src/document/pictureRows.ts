/**
 * How many rows are read at a time at most: the whole picture would take as much memory again, and a graphics card gives
 * out all of it each time.
 */
export const band = 256;

export interface PictureRows {
  width: number;
  height: number;
  /** False when it has no alpha channel; it may still be opaque with one. */
  hasAlpha: boolean;
  /** Up to `band` rows from there on, in RGBA, or what is left of them. The next reading overwrites them. */
  read(top: number, count?: number): Promise<Uint8ClampedArray<ArrayBuffer>>;
}

/** Opens a picture for reading. A canvas gives out its pixels only after a copy of all of them. */
export async function withPictureRows<Result>(
  canvas: OffscreenCanvas,
  work: (rows: PictureRows) => Promise<Result>,
): Promise<Result> {
  const { width, height } = canvas;
  const frame = new VideoFrame(canvas, { timestamp: 0 });
  const buffer = new ArrayBuffer(4 * width * band);
  try {
    return await work({
      width,
      height,
      hasAlpha: frame.format?.endsWith("A") ?? true,
      async read(top, count = band) {
        const rect = { x: 0, y: top, width, height: Math.min(count, height - top) };
        const rows = new Uint8ClampedArray(buffer, 0, 4 * width * rect.height);
        await frame.copyTo(rows, { rect, format: "RGBA" });
        return rows;
      },
    });
  } finally {
    frame.close();
  }
}
