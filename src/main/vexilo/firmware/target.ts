import type { Bootloader } from "../device/listing.ts";

export type Target = ReturnType<typeof createTarget>;

/**
 * Keeps an update, through all its restarts, to one frame. A frame comes back from its reset as another device that
 * tells nothing of who it was, so it is known only by not having been there before.
 * `known` are the bootloaders that an unfinished update before this one has found to be other frames'.
 */
export function createTarget(selectedPath: () => string, known: ReadonlySet<string> = new Set()) {
  let appPath: string | null = null;
  let reached = false;
  /** The bootloaders of other frames; null while it is open which frame is meant. */
  let others: Set<string> | null = null;

  return {
    /** The first frame that is connected is meant, unless a bootloader has answered before. */
    mayReset: (path: string) => (appPath === null ? !reached : appPath === path),
    wasReset: () => appPath !== null,
    bystanders: (): ReadonlySet<string> => others ?? known,

    beforeReset(path: string, present: Bootloader[]): void {
      appPath = path;
      others = new Set(present.map((bootloader) => bootloader.path));
    },

    /** Without a reset it is the selected bootloader or the only one that may be meant; among several none is guessed. */
    pick(present: Bootloader[]): Bootloader | undefined {
      if (others) return present.find(({ path }) => !others?.has(path));
      const candidates = present.filter(({ path }) => !known.has(path));
      const selected = present.find(({ path }) => path === selectedPath());
      const picked = selected ?? (candidates.length === 1 ? candidates[0] : undefined);
      if (picked) others = new Set(present.filter((other) => other !== picked).map(({ path }) => path));
      return picked;
    },

    answered(): void {
      reached = true;
    },
  };
}
