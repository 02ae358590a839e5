import { rm, stat } from "node:fs/promises";
import type { SessionSnapshot } from "../../shared/files.ts";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { isRecord } from "../../shared/json.ts";
import { readJson } from "./readJson.ts";
import { replaceFile } from "./replaceFile.ts";

const pageIndex = (index: unknown): number =>
  typeof index === "number" && Number.isFinite(index) ? Math.max(0, Math.trunc(index)) : 0;

function readSnapshot(value: unknown): SessionSnapshot | null {
  if (!isRecord(value) || typeof value.json !== "string" || !value.json) return null;
  return { currentIndex: pageIndex(value.currentIndex), json: value.json };
}

function* snapshotText(currentIndex: number, parts: readonly string[]): Generator<string> {
  yield `{"currentIndex":${currentIndex},"json":"`;
  for (const part of parts) yield JSON.stringify(part).slice(1, -1);
  yield '"}';
}

/** The work that a board page leaves behind for its next start. */
export function createSnapshotStore(path: string) {
  const enqueue = createJobQueue();
  const parts = new Map<string, string>();
  return {
    /** Takes a part of the board's text; a later one with the same key replaces it. */
    setPart(key: string, text: string): void {
      parts.set(key, text);
    },
    /** Stores the parts, put together, as the board's text. An empty text leaves the stored one as it is. */
    async saveParts(currentIndex: number, keys: readonly string[]): Promise<void> {
      const texts = keys.map((key) => {
        const text = parts.get(key);
        // Half a text would take the place of a whole one.
        if (typeof text !== "string") throw new Error("part");
        return text;
      });
      if (texts.every((text) => text === "")) return;
      return enqueue(() => replaceFile(path, snapshotText(pageIndex(currentIndex), texts)));
    },
    /** A file that can't be looked at just now may well be there. */
    exists: () =>
      enqueue(() =>
        stat(path).then(
          () => true,
          ({ code }: NodeJS.ErrnoException) => code !== "ENOENT" && code !== "ENOTDIR",
        ),
      ),
    /** Null for a missing or broken file. Fails when it can't be read now, since it may hold somebody's work. */
    load: () =>
      enqueue(() =>
        readJson(path).then(readSnapshot, (error) => {
          console.error("[main] the last session can't be read", error);
          if (error instanceof SyntaxError) return null;
          throw error;
        }),
      ),
    delete: () => enqueue(() => rm(path, { force: true })),
  };
}
