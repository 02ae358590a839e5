import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import type { SessionSnapshot } from "../../shared/files.ts";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { isRecord, readJson } from "./readJson.ts";
import { replaceFile } from "./replaceFile.ts";

function readSnapshot(value: unknown): SessionSnapshot | null {
  if (!isRecord(value) || typeof value.json !== "string" || !value.json) return null;
  const index = value.currentIndex;
  const page = typeof index === "number" && Number.isFinite(index) ? Math.max(0, Math.trunc(index)) : 0;
  return { currentIndex: page, json: value.json };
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
    /** Stores the parts, put together, as the board's text. */
    async saveParts(currentIndex: number, keys: readonly string[]): Promise<void> {
      const texts = keys.map((key) => {
        const text = parts.get(key);
        // Half a text would take the place of a whole one.
        if (text === undefined) throw new Error("part");
        return text;
      });
      return enqueue(() => replaceFile(path, snapshotText(currentIndex, texts)));
    },
    /** A payload without any work in it leaves the stored one as it is. */
    save: (payload: unknown) =>
      enqueue(async () => {
        const snapshot = readSnapshot(payload);
        if (snapshot) await replaceFile(path, JSON.stringify(snapshot));
      }),
    exists: () => enqueue(async () => existsSync(path)),
    load: () =>
      enqueue(() =>
        readJson(path).then(readSnapshot, (error) => {
          console.error("[main] the last session can't be read", error);
          return null;
        }),
      ),
    delete: () => enqueue(() => rm(path, { force: true })),
  };
}
