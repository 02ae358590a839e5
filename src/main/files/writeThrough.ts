import type { FileHandle } from "node:fs/promises";

/** So much at a time: a system that has the memory would take any file at once, and tell nothing of a slow drive. */
const stepBytes = 2 * 2 ** 20;

/** A weak network needs no longer for so many bytes, or counts as dead. */
export const secondsFor = (bytes: number): number => (30 * bytes) / stepBytes;

/** Writes the data through to the drive, and tells of every step. Answers how many bytes they were. */
export async function writeThrough(
  file: FileHandle,
  data: Iterable<string | Uint8Array>,
  mayUpload: boolean,
  moved: (nextSeconds?: number) => void,
): Promise<number> {
  let written = 0;
  let nextSync = stepBytes;
  let nextSeconds = 0;
  let firstSeconds: number | undefined;
  let uploadsAll = false;

  async function sync(): Promise<void> {
    const began = performance.now();
    await file.datasync();
    const seconds = (performance.now() - began) / 1000;
    firstSeconds ??= seconds;
    // Some network drives upload the whole file each time. They get the time for it, and only when the file has doubled.
    uploadsAll ||= mayUpload && seconds > Math.max(1, 3 * firstSeconds);
    nextSync = written + (uploadsAll ? written : stepBytes);
    nextSeconds = uploadsAll ? secondsFor(nextSync) : 3 * seconds;
  }

  for (const piece of data) {
    const bytes = typeof piece === "string" ? Buffer.from(piece) : piece;
    for (let at = 0; at < bytes.length; at += stepBytes) {
      const step = bytes.subarray(at, at + stepBytes);
      await file.appendFile(step);
      written += step.length;
      if (written >= nextSync) await sync();
      moved(nextSeconds);
    }
  }
  await sync();
  return written;
}
