import { randomBytes } from "node:crypto";
import { rmSync } from "node:fs";
import { access, constants, lstat, open, readdir, readlink, realpath, rm, stat } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { attempt } from "../attempt.ts";
import { ensureFolder } from "./folders.ts";
import { removeWhenFree, renameWhenFree } from "./whenFree.ts";
import { whileMoving } from "./whileMoving.ts";
import { secondsFor, writeThrough } from "./writeThrough.ts";

/** Nobody is still writing a temporary file of this age, not even over a weak network and with a clock that differs. */
const staleMs = 24 * 60 * 60_000;

// Not made from the target's name, which may be as long as a name can be.
const temporaryName = () => `.board-${randomBytes(8).toString("hex")}.tmp`;
const isTemporary = (name: string) => /^\.board-[0-9a-f]{16}\.tmp$/.test(name);

/** The temporary files that are being written. */
const unfinished = new Set<string>();

export const writesFiles = (): boolean => unfinished.size > 0;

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
  attempt(...Array.from(unfinished, (path) => () => rmSync(path, { force: true })));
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
  const found = await lstat(path).catch(() => null);
  if (!found || found.isSymbolicLink()) return undefined;
  if ((found.mode & 0o222) === 0) throw new Error("read-only");
  await access(path, constants.W_OK);
  return found.mode & 0o777;
}

/** Tells whether somebody has changed, made or removed the file meanwhile. */
const stateOf = (path: string): Promise<string> =>
  lstat(path).then(
    ({ mtimeMs, size }) => `${mtimeMs} ${size}`,
    () => "",
  );

/** A drive that has just taken all of the data lives, but it may upload them only when the file is closed. */
const leastClosingSeconds = 600;

/**
 * Writes a file whole or not at all: a failure or a power cut on the way leaves the earlier one as it was.
 * Between the pieces of a list the host goes on with its other work.
 * A link in its place is replaced, since others may have put it there to have some other file written over.
 */
export function replaceFile(
  path: string,
  data: string | Uint8Array | Iterable<string | Uint8Array>,
  { mayUpload = true, followsLink = false } = {},
): Promise<void> {
  let temporary = "";
  return whileMoving(async ({ moved, givenUp }) => {
    const target = followsLink ? await fileBehind(path) : path;
    const folder = dirname(target);
    const mode = await writableMode(target);
    const before = await stateOf(target);
    await ensureFolder(folder);
    await sweep(folder, staleMs).catch(() => {});
    moved();
    temporary = join(folder, temporaryName());
    unfinished.add(temporary);
    try {
      const file = await open(temporary, "wx", mode);
      try {
        // Past the umask; the file systems of USB sticks have no rights to set.
        if (mode !== undefined) await file.chmod(mode).catch(() => {});
        const pieces = typeof data === "string" || data instanceof Uint8Array ? [data] : data;
        const written = await writeThrough(file, pieces, mayUpload, moved);
        if (!givenUp()) moved(mayUpload ? Math.max(leastClosingSeconds, secondsFor(written)) : 0);
      } finally {
        await file.close();
      }
      // Given up too early, it is still what somebody wanted to have there, unless they have gone on since.
      if (givenUp() && (await stateOf(target)) !== before) throw new Error("Too late");
      await renameWhenFree(temporary, target);
    } catch (error) {
      await removeWhenFree(temporary).catch(() => {});
      throw error;
    }
    // What was given up isn't waited for at the end either.
  }).finally(() => unfinished.delete(temporary));
}

/** The same for a file that a person has chosen: a link leads on to it, and stays. */
export const replaceChosenFile = (path: string, data: Parameters<typeof replaceFile>[1]): Promise<void> =>
  replaceFile(path, data, { followsLink: true });

/**
 * The same in the program's own folder. Its start and its exit wait for that, and no browser's profile could live on a
 * drive that uploads its files.
 */
export const replaceOwnFile = (path: string, data: string | Iterable<string>): Promise<void> =>
  replaceFile(path, data, { mayUpload: false });
