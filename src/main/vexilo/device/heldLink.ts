import type { CommandLink, DeviceLink } from "./link.ts";
import { setLedOnOff, setTestTouchEn } from "./signals.ts";

export interface HeldLink extends CommandLink {
  /** Fails whatever is under way, leaves the frame fit to write on, and closes the link. */
  letGo(): Promise<void>;
}

/** By group and sub-command: the switches without which a frame takes no touch. */
const vitalSwitches = new Map([
  [0xa808, setLedOnOff],
  [0xa408, setTestTouchEn],
]);

/** The link to the frame under test, which notes what has to be switched on again. */
export function holdLink(link: DeviceLink): HeldLink {
  const held = new AbortController();
  const leftOff = new Set<number>();

  return {
    path: link.path,
    isOpen: () => !held.signal.aborted && link.isOpen(),

    async transact(command, waitMs, options = {}) {
      const name = command.readUInt16BE(1);
      const on = command[5] !== 0;
      // A frame may obey without answering, so only an answer proves that something is on.
      if (vitalSwitches.has(name) && !on) leftOff.add(name);
      const signal = options.signal ? AbortSignal.any([held.signal, options.signal]) : held.signal;
      const reply = await link.transact(command, waitMs, { ...options, signal });
      if (reply && on) leftOff.delete(name);
      return reply;
    },

    async letGo() {
      held.abort();
      for (const [name, set] of vitalSwitches) {
        if (leftOff.delete(name)) await set(link, true);
      }
      await link.close();
    },
  };
}
