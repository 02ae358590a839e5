import { mkdir, stat } from "node:fs/promises";

/** Never at once: a network folder that is out of reach answers after many seconds, and the pens would wait too. */
export const exists = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => false,
  );

/** Makes a folder that is missing. Windows refuses to make the root of a drive, although it is there. */
export async function ensureFolder(folder: string): Promise<void> {
  const found = await stat(folder).catch(() => null);
  if (!found?.isDirectory()) await mkdir(folder, { recursive: true });
}
