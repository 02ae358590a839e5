import { HOT_KEY_NO, NO_ACTION } from "../../../shared/vexilo/hotkeys.ts";
import { type Fields, le16 } from "../device/fields.ts";

/** A key in the bytes in which it travels. */
interface Key {
  enable: boolean;
  corners: number[];
  combo: number[];
  actionId: number;
}

const emptyKey = (): Key => ({ enable: false, corners: [], combo: [], actionId: NO_ACTION });

/** One of so many strips along the left edge. */
function strip(index: number, total: number): number[] {
  const edge = (at: number) => Math.floor((at * 4096) / total);
  return [0, edge(index), 180, edge(index + 1) - 1].flatMap((value) => le16(value));
}

/** The commands of group AB. */
export function createHotkeyModel() {
  let keys = Array.from({ length: HOT_KEY_NO }, emptyKey);
  let counts: number[] = [];
  const switches = { enable: true, cal: false, lock: false };

  function setCounts(leftRightDownUp: number[]): void {
    counts = leftRightDownUp;
    const total = Math.min(
      HOT_KEY_NO,
      counts.reduce((sum, count) => sum + count, 0),
    );
    keys = keys.map((key, index) => {
      if (index >= total) return emptyKey();
      return key.enable ? key : { ...key, enable: true, corners: strip(index, total) };
    });
  }
  setCounts([12, 0, 0, 0]);

  function obey(asked: Buffer): Fields {
    const bytes = (start: number, end: number) => [...asked.subarray(start, end)];
    // A key that doesn't exist reads as an empty one, and what is written to it is lost.
    const key = keys[asked.readUInt8(asked[2] === 0x00 ? 6 : 5)] ?? emptyKey();
    const on = asked[5] !== 0;
    switch (asked[2]) {
      case 0x00:
        Object.assign(key, { enable: asked[7] !== 0, corners: bytes(8, 16) });
        break;
      case 0x01:
        return { 7: key.enable, 8: key.corners, 16: key.combo, 28: 1, 29: key.actionId };
      case 0x03:
        switches.enable = on;
        break;
      case 0x04:
        switches.cal = on;
        break;
      case 0x06:
        switches.lock = on;
        break;
      case 0x07:
        return { 5: switches.lock };
      case 0x09:
        key.combo = bytes(7, 15);
        break;
      case 0x0b:
        if (asked[5] === 1) setCounts(bytes(6, 10));
        return { 6: counts };
      case 0x0c:
        key.actionId = asked.readUInt8(6);
        break;
    }
    return {};
  }

  return { obey };
}
