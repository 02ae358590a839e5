import type { Bootloader } from "../device/listing.ts";

export type Target = ReturnType<typeof createTarget>;

/**
 * Keeps an update, through all its restarts, to one frame. A frame comes back from its reset as another device that
 * tells nothing of who it was, so it is known only by not having been there before.
 */
export function createTarget(selectedPath: () => string) {
  let appPath: string | null = null;
  let reached = false;
  /** The bootloaders of other frames; null while it is open which frame is meant. */
  let others: Set<string> | null = null;

  return {
    /** The first frame that is connected is meant, unless a bootloader has answered before. */
    mayReset: (path: string) => (appPath === null ? !reached : appPath === path),
    wasReset: () => appPath !== null,

    beforeReset(path: string, present: Bootloader[]): void {
      appPath = path;
      others = new Set(present.map((bootloader) => bootloader.path));
    },

    /** Without a reset it is the selected bootloader or the only one; among several none is guessed. */
    pick(present: Bootloader[]): Bootloader | undefined {
      if (others) return present.find(({ path }) => !others?.has(path));
      const picked = present.length === 1 ? present[0] : present.find(({ path }) => path === selectedPath());
      if (picked) others = new Set(present.filter((other) => other !== picked).map(({ path }) => path));
      return picked;
    },

    answered(): void {
      reached = true;
    },
  };
}
