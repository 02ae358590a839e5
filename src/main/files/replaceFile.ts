import { randomBytes } from "node:crypto";
import { rmSync } from "node:fs";
import { access, constants, open, readdir, readlink, realpath, rm, stat } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { ensureFolder } from "./folders.ts";
import { removeWhenFree, renameWhenFree } from "./whenFree.ts";

/** Nobody is still writing a temporary file of this age. */
const staleMs = 10 * 60_000;

// Not made from the target's name, which may be as long as a name can be.
const temporaryName = () => `.board-${randomBytes(8).toString("hex")}.tmp`;
const isTemporary = (name: string) => /^\.board-[0-9a-f]{16}\.tmp$/.test(name);

/** The temporary files that are being written. */
const unfinished = new Set<string>();

/** Removes what writes have left that were killed on their way, so many ms ago or more. */
async function sweep(folder: string, leastAgeMs: number): Promise<void> {
  for (const name of (await readdir(folder)).filter(isTemporary)) {
    const path = join(folder, name);
    if (!unfinished.has(path) && Date.now() - (await stat(path)).mtimeMs >= leastAgeMs) await rm(path);
  }
}

/** For a folder where nobody else writes. */
export const sweepOwnFolder = (folder: string): Promise<void> => sweep(folder, 0).catch(() => {});

/** When the program ends and can't wait for its writes any longer. */
export function dropUnfinished(): void {
  for (const path of unfinished) rmSync(path, { force: true });
}

/** The file that a link leads to, also when that is still to be made. */
const fileBehind = (path: string): Promise<string> =>
  realpath(path).catch(() =>
    readlink(path).then(
      (target) => resolve(dirname(path), target),
      () => path,
    ),
  );

/** The rights that the file has, if it is there; a rename would not mind that it is read-only. */
async function writableMode(path: string): Promise<number | undefined> {
  const found = await stat(path).catch(() => null);
  if (!found) return undefined;
  if ((found.mode & 0o222) === 0) throw new Error("read-only");
  await access(path, constants.W_OK);
  return found.mode & 0o777;
}

/**
 * Writes a file whole or not at all: a failure or a power cut on the way leaves the earlier one as it was.
 * Between the pieces of a list the host goes on with its other work.
 */
export async function replaceFile(
  path: string,
  data: string | Uint8Array | Iterable<string | Uint8Array>,
): Promise<void> {
  const target = await fileBehind(path);
  const folder = dirname(target);
  const mode = await writableMode(target);
  await ensureFolder(folder);
  await sweep(folder, staleMs).catch(() => {});
  const temporary = join(folder, temporaryName());
  unfinished.add(temporary);
  try {
    const file = await open(temporary, "wx", mode);
    try {
      // Past the umask; the file systems of USB sticks have no rights to set.
      if (mode !== undefined) await file.chmod(mode).catch(() => {});
      const pieces = typeof data === "string" || data instanceof Uint8Array ? [data] : data;
      for (const piece of pieces) await file.appendFile(piece);
      await file.sync();
    } finally {
      await file.close();
    }
    await renameWhenFree(temporary, target);
  } catch (error) {
    await removeWhenFree(temporary).catch(() => {});
    throw error;
  } finally {
    unfinished.delete(temporary);
  }
}
