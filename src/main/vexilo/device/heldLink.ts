import { setHotKeyCal } from "./hotkeys.ts";
import type { CommandLink, DeviceLink } from "./link.ts";
import { setLedOnOff, setTestTouchEn } from "./signals.ts";

export interface HeldLink extends CommandLink {
  /** Fails whatever is under way, leaves the frame fit to write on, and closes the link. */
  letGo(): Promise<void>;
}

/** By group and sub-command: the switches that a test throws, and how they stand in a frame that is written on. */
const vitalSwitches = new Map([
  [0xa808, { set: setLedOnOff, usual: true }],
  [0xa408, { set: setTestTouchEn, usual: true }],
  [0xab04, { set: setHotKeyCal, usual: false }],
]);

/** The link to the frame under test, which notes what has to be switched back. */
export function holdLink(link: DeviceLink): HeldLink {
  const held = new AbortController();
  const thrown = new Set<number>();

  return {
    path: link.path,
    isOpen: () => !held.signal.aborted && link.isOpen(),

    async transact(command, waitMs, options = {}) {
      const name = command.readUInt16BE(1);
      const isUsual = (command[5] !== 0) === vitalSwitches.get(name)?.usual;
      // A frame may obey without answering, so only an answer proves that a switch is back.
      if (vitalSwitches.has(name) && !isUsual) thrown.add(name);
      const signal = options.signal ? AbortSignal.any([held.signal, options.signal]) : held.signal;
      const reply = await link.transact(command, waitMs, { ...options, signal });
      if (reply && isUsual) thrown.delete(name);
      return reply;
    },

    async letGo() {
      held.abort();
      for (const [name, { set, usual }] of vitalSwitches) {
        if (thrown.delete(name)) await set(link, usual);
      }
      await link.close();
    },
  };
}
