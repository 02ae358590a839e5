import { type FileHandle, open } from "node:fs/promises";
import { readWhenFree } from "./whenFree.ts";

/** Small enough for the page to read it between two frames. */
const stretchBytes = 2 ** 17;

/** Hands a file over in stretches, since no text of more than 512 MB can be held in one piece. */
export function createStretches() {
  let file: FileHandle | undefined;

  async function close(): Promise<void> {
    const done = file;
    file = undefined;
    await done?.close();
  }

  return {
    /** Windows replaces and removes no file that is open; a reader may have given up halfway. */
    close,
    async open(path: string): Promise<void> {
      await close();
      file = await readWhenFree(() => open(path));
    },
    async next(): Promise<Uint8Array> {
      if (!file) throw new Error("closed");
      let bytesRead = 0;
      const stretch = new Uint8Array(stretchBytes);
      try {
        ({ bytesRead } = await file.read(stretch));
      } finally {
        if (bytesRead === 0) await close();
      }
      return stretch.subarray(0, bytesRead);
    },
  };
}
