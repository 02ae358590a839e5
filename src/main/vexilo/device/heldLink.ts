import { takeBackPoints } from "./calibration.ts";
import { setHotKeyCal } from "./hotkeys.ts";
import type { CommandLink, DeviceLink } from "./link.ts";
import { setLedOnOff, setTestTouchEn } from "./signals.ts";

export interface HeldLink extends CommandLink {
  readonly debts: Debts;
  /** Ends a calibration that was left without an answer to whether its points are kept. */
  endCalibration(): Promise<void>;
  /** Fails whatever is under way, leaves the frame fit to write on, and closes the link. */
  letGo(): Promise<void>;
}

/** What a frame has to get back before it is left. */
export interface Debts {
  switches: Set<number>;
  /** The command with the last points that were neither saved nor reset. */
  points: Buffer | null;
}

/** By group and sub-command: the switches that a test throws, and how they stand in a frame that is written on. */
const vitalSwitches = new Map([
  [0xa808, { set: setLedOnOff, usual: true }],
  [0xa408, { set: setTestTouchEn, usual: true }],
  [0xab04, { set: setHotKeyCal, usual: false }],
]);
/** What ends the trial of points: to save them, and to reset them. */
const pointsSettled = [0xa102, 0xa104];

/** The link to the frame under test, which notes what has to be given back. */
export function holdLink(link: DeviceLink): HeldLink {
  const held = new AbortController();
  const debts: Debts = { switches: new Set(), points: null };

  async function endCalibration(): Promise<void> {
    if (debts.points && (await takeBackPoints(link, debts.points))) debts.points = null;
  }

  return {
    path: link.path,
    isOpen: () => !held.signal.aborted && link.isOpen(),
    debts,
    endCalibration,

    async transact(command, waitMs, options = {}) {
      const name = command.readUInt16BE(1);
      const isUsual = (command[5] !== 0) === vitalSwitches.get(name)?.usual;
      // A frame may obey without answering, so only an answer proves that a switch is back.
      if (vitalSwitches.has(name) && !isUsual) debts.switches.add(name);
      if (options.isTrial) debts.points = command;
      const signal = options.signal ? AbortSignal.any([held.signal, options.signal]) : held.signal;
      const reply = await link.transact(command, waitMs, { ...options, signal });
      if (reply && isUsual) debts.switches.delete(name);
      if (reply && pointsSettled.includes(name)) debts.points = null;
      return reply;
    },

    async letGo() {
      held.abort();
      for (const [name, { set, usual }] of vitalSwitches) {
        if (debts.switches.has(name) && (await set(link, usual))) debts.switches.delete(name);
      }
      await endCalibration();
      await link.close();
    },
  };
}
