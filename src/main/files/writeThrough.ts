import type { FileHandle } from "node:fs/promises";

/** So much at a time at first: a system that has the memory would take any file at once, and tell nothing of a slow drive. */
const leastStep = 2 * 2 ** 20;
/** A quick drive may still become a slow one. */
const mostStep = 32 * 2 ** 20;

/** Writes the data through to the drive, and tells of every step. Answers how many bytes they were. */
export async function writeThrough(
  file: FileHandle,
  data: Iterable<string | Uint8Array>,
  quickSeconds: number,
  moved: () => void,
): Promise<number> {
  let written = 0;
  let synced = 0;
  let step = leastStep;

  async function sync(): Promise<void> {
    const began = performance.now();
    await file.datasync();
    synced = written;
    // In as few steps as still tell of a slow drive: some network drives upload the whole file at each.
    if (performance.now() - began < 1000 * quickSeconds) step = Math.min(2 * step, mostStep);
  }

  for (const piece of data) {
    const bytes = typeof piece === "string" ? Buffer.from(piece) : piece;
    for (let at = 0; at < bytes.length; at += leastStep) {
      const next = bytes.subarray(at, at + leastStep);
      await file.appendFile(next);
      written += next.length;
      if (written - synced >= step) await sync();
      moved();
    }
  }
  await sync();
  return written;
}
