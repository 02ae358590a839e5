import { mkdir, stat } from "node:fs/promises";
import { withTimeout } from "../../shared/withTimeout.ts";

const looks = new Map<string, Promise<boolean>>();

/**
 * Never at once: a network folder that is out of reach answers after many seconds, and the pens would wait too. Where
 * one look is under way there is no second, which would take one more thread from all other files.
 */
export function exists(path: string): Promise<boolean> {
  const look =
    looks.get(path) ??
    stat(path)
      .then(
        () => true,
        () => false,
      )
      .finally(() => looks.delete(path));
  looks.set(path, look);
  return look;
}

/** Makes a folder that is missing. Windows refuses to make the root of a drive, although it is there. */
export async function ensureFolder(folder: string): Promise<void> {
  const found = await stat(folder).catch(() => null);
  if (!found?.isDirectory()) await mkdir(folder, { recursive: true });
}

/** A folder of this computer answers within a moment, and one of a server that is away after many seconds. */
const momentMs = 300;

/** The answer, or undefined when it takes longer than a moment. */
export const soon = <Answer>(answer: Promise<Answer>): Promise<Answer | undefined> =>
  withTimeout(answer, momentMs).catch(() => undefined);
