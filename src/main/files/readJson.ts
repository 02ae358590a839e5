import { readFile } from "node:fs/promises";
import { readWhenFree } from "./whenFree.ts";

/** Undefined when there is no such file; a file that isn't JSON fails with a SyntaxError. */
export async function readJson(path: string): Promise<unknown> {
  const text = await readWhenFree(() => readFile(path, "utf8")).catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return null;
    throw error;
  });
  return text === null ? undefined : JSON.parse(text.replace(/^\uFEFF/, ""));
}
