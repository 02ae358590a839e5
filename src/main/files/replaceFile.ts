/*
 * A file is written beside its place, and takes it once it is whole. A drive may be slow, or never answer. So that nobody
 * waits for ever, and nothing newer is lost, there is kept
 *   for each write: its number (`begun`), its temporary file (`unfinished`), and the time that its drive still has
 *     (`left` in whileMoving.ts). When that is over the write is given up: whoever asked for it hears that it failed.
 *   for each folder: whether a write that was given up still hangs there (`hanging` in whileMoving.ts). Others then fail
 *     at once.
 *   for each file: the number of the write that it is from (`newest`). An earlier one that ends later changes nothing.
 * A write that was given up and ends after all takes its place only if the file is still as it was when that began.
 */
import { randomBytes } from "node:crypto";
import { access, constants, lstat, open, readdir, readlink, realpath, rm, stat } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import { ensureFolder, soon } from "./folders.ts";
import { removeWhenFree, renameWhenFree } from "./whenFree.ts";
import { whileMoving } from "./whileMoving.ts";
import { writeThrough } from "./writeThrough.ts";

/** How long a drive may take nothing of a file, which it may upload as a whole each time. */
const stepSeconds = 100;
/** The same in the program's own folder. */
const ownStepSeconds = 30;
/** A drive that has just taken all of the data lives, but it may upload them only when the file is closed. */
const closingSeconds = (bytes: number) => Math.max(600, (15 * bytes) / 2 ** 20);

/** Tells the temporary files of this run from others. */
const ownStart = `.board-${randomBytes(4).toString("hex")}`;
// Not made from the target's name, which may be as long as a name can be.
const temporaryName = () => `${ownStart}${randomBytes(4).toString("hex")}.tmp`;
const isTemporary = (name: string) => /^\.board-[0-9a-f]{16}\.tmp$/.test(name);

/** The temporary files that are being written. */
const unfinished = new Set<string>();

/** Which write each file is from; later ones have higher numbers. */
const newest = new Map<string, number>();
let begun = 0;

export const writesFiles = (): boolean => unfinished.size > 0;

/** Another computer, or the other edition, has given the file up if it was ever writing it. */
async function isStale(path: string): Promise<boolean> {
  const { mtimeMs, size } = await stat(path);
  return Date.now() - mtimeMs >= 1000 * closingSeconds(size);
}

/** Removes what writes have left that were broken off on their way, or the next file may find no room. */
async function sweep(folder: string, alone = false): Promise<void> {
  const names = (await readdir(folder)).filter(isTemporary);
  // By their names, since a stick that was pulled out may come back as another drive. What is begun now isn't among them.
  const busy = Array.from(unfinished, (path) => basename(path));
  const left = names.filter((name) => !busy.includes(name));
  await Promise.allSettled(
    left.map(async (name) => {
      const path = join(folder, name);
      if (alone || name.startsWith(ownStart) || (await isStale(path))) await rm(path);
    }),
  );
}

/** For a folder where nobody else writes. */
export const sweepOwnFolder = (folder: string): Promise<void> => sweep(folder, true).catch(() => {});

/** When the program ends and can't wait for its writes any longer. */
export function dropUnfinished(): void {
  for (const path of unfinished) void removeWhenFree(path).catch(() => {});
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
  const own = ++begun;
  return whileMoving(dirname(path), async ({ moved, givenUp }) => {
    const target = followsLink ? await fileBehind(path) : path;
    const folder = dirname(target);
    const mode = await writableMode(target);
    const before = await stateOf(target);
    await ensureFolder(folder);
    await sweep(folder).catch(() => {});
    const limit = mayUpload ? stepSeconds : ownStepSeconds;
    moved(limit);
    temporary = join(folder, temporaryName());
    unfinished.add(temporary);
    try {
      const file = await open(temporary, "wx", mode);
      try {
        // Past the umask; the file systems of USB sticks have no rights to set.
        if (mode !== undefined) await file.chmod(mode).catch(() => {});
        const pieces = typeof data === "string" || data instanceof Uint8Array ? [data] : data;
        const written = await writeThrough(file, pieces, limit / 4, () => moved(limit));
        if (!givenUp()) moved(mayUpload ? closingSeconds(written) : 0);
      } finally {
        await file.close();
      }
      // Given up too early, it is still what somebody wanted to have there, unless they have gone on since.
      if (!givenUp()) moved(limit);
      else if ((await stateOf(target)) !== before) throw new Error("Too late");
      // On a slow drive somebody may have saved again, and that was quicker.
      if (own < (newest.get(target) ?? 0)) return await removeWhenFree(temporary);
      await renameWhenFree(temporary, target);
      newest.set(target, own);
    } catch (error) {
      // Nobody waits for a dead drive to learn that it is one.
      await soon(removeWhenFree(temporary));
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
