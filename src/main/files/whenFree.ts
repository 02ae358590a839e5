import { rename, rm } from "node:fs/promises";
import { setTimeout as pause } from "node:timers/promises";

/** On Windows a virus scanner or the search index holds a file that was just written, a large one for seconds. */
const retriesMs = [100, 200, 400, 800, 1500];

/** A held file can't be read for being busy; one that is to go or to be replaced is refused in other ways too. */
const busy = ["EBUSY"];
const refused = ["EBUSY", "EPERM", "EACCES"];

async function whenFree<Result>(heldCodes: string[], act: () => Promise<Result>): Promise<Result> {
  for (const ms of retriesMs) {
    try {
      return await act();
    } catch (error) {
      if (!heldCodes.includes((error as NodeJS.ErrnoException).code ?? "")) throw error;
    }
    await pause(ms);
  }
  return act();
}

export const renameWhenFree = (from: string, to: string): Promise<void> =>
  whenFree(refused, () => rename(from, to));

/** A missing file is no error. */
export const removeWhenFree = (path: string): Promise<void> =>
  whenFree(refused, () => rm(path, { force: true }));

export const readWhenFree = <Result>(read: () => Promise<Result>): Promise<Result> => whenFree(busy, read);
