import { clamp } from "../../shared/clamp.ts";
import { thumbMax, thumbMin } from "../../shared/config.ts";
import { createJobQueue } from "../../shared/jobQueue.ts";
import { isRecord, type JsonRecord } from "../../shared/json.ts";
import { readJson } from "./readJson.ts";
import { replaceOwnFile } from "./replaceFile.ts";

const clampWidth = (width: unknown): number =>
  typeof width === "number" && width > 0 ? clamp(Math.round(width), thumbMin, thumbMax) : thumbMin;

/** The meeting page's own layout, kept beside the keys that other versions left in the file. */
export function createMeetingSetup(path: string) {
  const enqueue = createJobQueue();
  let known: JsonRecord | null = null;

  /** Null while the file can't be read; it must not be written over then. */
  async function read(): Promise<JsonRecord | null> {
    try {
      const value = known ?? (await readJson(path));
      known = isRecord(value) ? value : {};
    } catch (error) {
      if (error instanceof SyntaxError) known = {};
    }
    return known;
  }

  return {
    previewWidth: () => enqueue(async () => clampWidth((await read())?.PagePreviewWidth)),

    savePreviewWidth: (width: number) =>
      enqueue(async () => {
        if (!Number.isFinite(width)) return;
        const setup = await read();
        if (!setup) return;
        const stored = typeof setup.PagePreviewWidth === "number" ? setup.PagePreviewWidth : thumbMin;
        const next = clampWidth(width);
        if (Math.abs(stored - next) < 0.5) return;
        const changed = { ...setup, PagePreviewWidth: next };
        try {
          await replaceOwnFile(path, JSON.stringify(changed, null, 2));
          known = changed;
        } catch (error) {
          console.error("[main] meeting-setup.json was not written", error);
        }
      }),
  };
}
