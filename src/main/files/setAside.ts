import { stat } from "node:fs/promises";
import { format, parse } from "node:path";
import { renameWhenFree } from "./whenFree.ts";

/**
 * Makes room for a new file where a damaged one stands, which a person may still mend: "a.json" goes on as
 * "a-damaged.json", in the place of an earlier one. With an empty file or none nothing is lost.
 */
export async function setAside(path: string): Promise<void> {
  const found = await stat(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== "ENOENT") throw error;
  });
  const { dir, name, ext } = parse(path);
  if (found?.size) await renameWhenFree(path, format({ dir, name: `${name}-damaged`, ext }));
}
