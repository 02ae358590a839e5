import { mkdir, open, rename, rm } from "node:fs/promises";
import { dirname } from "node:path";
import { setTimeout as pause } from "node:timers/promises";

/** On Windows a virus scanner may hold the target for a moment. */
const retryMs = 100;

let writes = 0;

/**
 * Writes a file whole or not at all: a failure or a power cut on the way leaves the earlier one as it was.
 * Between the texts of a list the host goes on with its other work.
 */
export async function replaceFile(path: string, data: string | Uint8Array | Iterable<string>): Promise<void> {
  writes += 1;
  const temporary = `${path}.${process.pid}.${writes}.tmp`;
  await mkdir(dirname(path), { recursive: true });
  try {
    const file = await open(temporary, "w");
    try {
      const pieces = typeof data === "string" || data instanceof Uint8Array ? [data] : data;
      for (const piece of pieces) await file.appendFile(piece);
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(temporary, path).catch(async () => {
      await pause(retryMs);
      await rename(temporary, path);
    });
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}
