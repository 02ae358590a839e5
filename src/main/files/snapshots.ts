import { stat } from "node:fs/promises";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { replaceOwnFile } from "./replaceFile.ts";
import { setAside } from "./setAside.ts";
import { createStretches } from "./stretches.ts";
import type { TextParts } from "./textParts.ts";
import { removeWhenFree } from "./whenFree.ts";

const pageIndex = (index: unknown): number =>
  typeof index === "number" && Number.isFinite(index) ? Math.max(0, Math.trunc(index)) : 0;

function* snapshotText(currentIndex: number, parts: readonly string[]): Generator<string> {
  yield `{"currentIndex":${currentIndex},"json":"`;
  for (const part of parts) yield JSON.stringify(part).slice(1, -1);
  yield '"}';
}

/** The work that a board page leaves behind for its next start. */
export function createSnapshotStore(path: string, parts: TextParts) {
  const enqueue = createJobQueue();
  const stretches = createStretches();
  return {
    /** Stores the parts, put together, as the board's text. An empty text leaves the stored one as it is. */
    async saveParts(currentIndex: number, keys: readonly string[]): Promise<void> {
      const texts = parts.take(keys);
      if (texts.every((text) => text === "")) return;
      return enqueue(async () => {
        await stretches.close();
        await replaceOwnFile(path, snapshotText(pageIndex(currentIndex), texts));
      });
    },
    /** A file that can't be looked at just now may well be there. */
    exists: () =>
      enqueue(() =>
        stat(path).then(
          () => true,
          ({ code }: NodeJS.ErrnoException) => code !== "ENOENT" && code !== "ENOTDIR",
        ),
      ),
    /** False when there is none. Fails when it can't be read now, since it may hold somebody's work. */
    load: () =>
      enqueue(() =>
        stretches.open(path).then(
          () => true,
          (error: NodeJS.ErrnoException) => {
            if (error.code === "ENOENT") return false;
            throw error;
          },
        ),
      ),
    /** A drive with a bad spot will never read it: the session ends there, and is broken. */
    next: () =>
      stretches.next().catch((error: NodeJS.ErrnoException) => {
        if (error.code !== "EIO") throw error;
        return new Uint8Array();
      }),
    /** What is stored can't be used, but may be mended. */
    setAside: () =>
      enqueue(async () => {
        await stretches.close();
        await setAside(path);
      }),
    delete: () =>
      enqueue(async () => {
        await stretches.close();
        await removeWhenFree(path);
      }),
  };
}
