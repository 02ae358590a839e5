import { mkdir, stat } from "node:fs/promises";

/** Makes a folder that is missing. Windows refuses to make the root of a drive, although it is there. */
export async function ensureFolder(folder: string): Promise<void> {
  const found = await stat(folder).catch(() => null);
  if (!found?.isDirectory()) await mkdir(folder, { recursive: true });
}
