import { stat } from "node:fs/promises";
import { format, parse } from "node:path";
import { renameWhenFree } from "./whenFree.ts";

/**
 * Makes room for a new file where a damaged one stands, which a person may still mend: "a.json" goes on as
 * "a-damaged.json", in the place of an earlier one. An empty file stays, since nothing is lost with it.
 */
export async function setAside(path: string): Promise<void> {
  const { size } = await stat(path);
  const { dir, name, ext } = parse(path);
  if (size > 0) await renameWhenFree(path, format({ dir, name: `${name}-damaged`, ext }));
}
