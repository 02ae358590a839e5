import { readFile } from "node:fs/promises";
import { localTime } from "../../../shared/localTime.ts";
import { wait } from "../../../shared/wait.ts";
import { ascii, bootCommand, isMarked, le16 } from "../device/fields.ts";
import { type CommandLink, isAnswered, type TransactOptions } from "../device/link.ts";
import { resetCommand } from "../device/setup.ts";
import { type LegacyFirmImage, RESULT, readLegacyImage, resolveAppLengths } from "./image.ts";

const resetWaitMs = 1000;
const connectWaitMs = 1000;
/** The bootloader may erase the application before it answers. */
const beginWaitMs = 10_000;
const packetBytes = 56;
const resends = 5;
/** Before a resend, for its reply, and after the last packet. */
const breathMs = 100;

function beginCommand({ file, key }: LegacyFirmImage, version: number): Buffer {
  const { date, time } = localTime();
  return bootCommand(0x01, {
    5: key,
    6: file.subarray(66, 69),
    9: file.subarray(70, 90),
    31: version === 0x2405 && file.length === 165_888 ? 0 : 1,
    32: 0xaa,
    33: file.subarray(63, 66),
    36: ascii(`${date.join("/")} ${time.join(":")}`),
  });
}

/** Only bootloader 0x2006 wants this, before the begin. */
const probeCommand = ({ file, key, appBuf }: LegacyFirmImage) =>
  bootCommand(0x04, { 5: appBuf.subarray(118_528, 118_540), 18: key, 19: file.subarray(63, 66) });

const packetCommand = ({ appBuf }: LegacyFirmImage, index: number) =>
  bootCommand(0x02, {
    4: le16(index),
    6: packetBytes,
    8: appBuf.subarray(index * packetBytes, (index + 1) * packetBytes),
  });

export type TactraBL = ReturnType<typeof createTactraBL>;

/**
 * Speaks to a frame's bootloader, for one update: resetDevice, connectBootLoad, getDeviceVersion, checkFirmFile,
 * writeAppToDevice, jumpToApp. Each answers a RESULT and none fails.
 */
export function createTactraBL() {
  let link: CommandLink | null = null;
  let versionWord = 0;
  let progress = 0;
  let mcuType = 0;
  /** Older bootloaders take the packets in silence. */
  let answersPackets = false;
  /** Whether it has answered every packet. */
  let isConfirmed = false;
  let hidMark = { iVersion: 0, iMCUType: 0 };
  /** Only one that the bootloader has accepted. */
  let image: LegacyFirmImage | null = null;

  async function order(command: Buffer, waitMs?: number, options?: TransactOptions): Promise<number> {
    if (!link?.isOpen()) return RESULT.NO_LINK;
    return (await link.transact(command, waitMs, options)) ? RESULT.OK : RESULT.UNANSWERED;
  }

  async function deliver(target: CommandLink, packet: Buffer): Promise<boolean> {
    if (await isAnswered(target, packet)) return true;
    if (!answersPackets) {
      isConfirmed = false;
      return target.isOpen();
    }
    for (let resend = 0; resend < resends && target.isOpen(); resend++) {
      await wait(breathMs);
      if (await isAnswered(target, packet, breathMs)) return true;
    }
    return false;
  }

  return {
    /** The version word is the USB release number of the device that the link is open on. */
    bind(next: CommandLink, version = 0): void {
      link = next;
      versionWord = version;
    },
    getiProgress: () => progress,
    isConfirmed: () => isConfirmed,

    resetDevice: (toBootLoader: boolean, options?: TransactOptions) =>
      order(resetCommand(toBootLoader), resetWaitMs, options),

    /** The frame may be gone before it has answered. */
    jumpToApp: () => order(bootCommand(0x03)),

    async connectBootLoad(): Promise<number> {
      progress = 0;
      if (!link?.isOpen()) return RESULT.NO_LINK;
      const reply = await link.transact(bootCommand(0x00), connectWaitMs);
      if (!reply) return RESULT.NO_REPLY;
      mcuType = reply.readUInt8(5);
      answersPackets = isMarked(reply, 10) && reply[12] === 1;
      return RESULT.OK;
    },

    getDeviceVersion() {
      hidMark = { iVersion: versionWord & 0xffff, iMCUType: mcuType };
      return { ...hidMark };
    },

    /** Checks the file, and announces it if it is sound; from then on the frame may have no application. */
    async checkFirmFile(path: string): Promise<number> {
      image = null;
      const file = await readFile(path).catch(() => null);
      if (!file) return RESULT.UNREADABLE;
      const checked = readLegacyImage(file, resolveAppLengths(hidMark.iVersion, hidMark.iMCUType));
      if (typeof checked === "number") return checked;
      if (!link?.isOpen()) return RESULT.NO_LINK;
      if (hidMark.iVersion === 0x2006) await link.transact(probeCommand(checked), beginWaitMs);
      const reply = await link.transact(beginCommand(checked, hidMark.iVersion), beginWaitMs);
      if (!reply) return RESULT.NO_REPLY;
      if (reply[5] !== 1) return RESULT.REFUSED;
      image = checked;
      return RESULT.OK;
    },

    /** Writes what was checked, whatever has become of its file since. */
    async writeAppToDevice(): Promise<number> {
      if (!link?.isOpen() || !image) return RESULT.WRITE_FAILED;
      const total = Math.ceil(image.writeLength / packetBytes);
      isConfirmed = true;
      for (let index = 0; index < total; index++) {
        if (!(await deliver(link, packetCommand(image, index)))) return RESULT.WRITE_FAILED;
        progress = (index * 100) / total;
      }
      await wait(breathMs);
      progress = 100;
      return RESULT.OK;
    },
  };
}
