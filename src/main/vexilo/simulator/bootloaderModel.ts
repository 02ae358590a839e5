import { type Fields, MARK } from "../device/fields.ts";

const SIM_BOOT_VERSION = 0x1606;

/** A bootloader that takes every image and keeps none. */
export function createBootloaderModel() {
  const state = { running: false, firmMatched: false, firmWriteGot: 0 };
  function run(running: boolean): void {
    Object.assign(state, { running, firmMatched: false, firmWriteGot: 0 });
  }

  return {
    state,
    version: SIM_BOOT_VERSION,
    enter: () => run(true),
    leave: () => run(false),

    /** The fields of the reply; null for silence. */
    obey(asked: Buffer): Fields | null {
      const sub = asked.readUInt8(2);
      if (asked[1] !== 0xa0 || (sub > 0x03 && sub !== 0xff)) return {};
      if (!state.running) return null;
      switch (sub) {
        case 0x00:
          return { 5: 1, 10: MARK, 12: 1 };
        case 0x01:
          Object.assign(state, { firmMatched: true, firmWriteGot: 0 });
          return { 5: 1 };
        case 0x02:
          if (!state.firmMatched) return null;
          state.firmWriteGot += 1;
          return { 5: 1 };
        case 0x03:
          run(false);
          return { 5: 1 };
        default:
          return {};
      }
    },
  };
}
