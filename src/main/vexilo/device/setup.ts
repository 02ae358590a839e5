/*
 * Reads a frame's settings for the setup page and carries out the changes made there.
 * getDeviceSetup asks for one setting after another and fills silence with fallbacks, so an
 * unanswered read doesn't stop the rest; the ids and some flags come from the DeviceInfo read
 * earlier. setupActions turns page values into commands through the small setters, most of which
 * report only that the frame replied. Changes of ids or board position are followed by a restart
 * command.
 */
import type { DeviceInfo } from "../../../shared/vexilo/device.ts";
import { type DeviceSetup, type SetupActions, UNREAD_WIDTH } from "../../../shared/vexilo/setup.ts";
import type { Handlers } from "./actions.ts";
import { command, f32, isMarked, le32, MARK, whole } from "./fields.ts";
import { touchModeCommand } from "./information.ts";
import { type CommandLink, isAnswered } from "./link.ts";
import { hex2, TACTRA_APP_VID } from "./reports.ts";

export const rotationCommand = (): Buffer => command(0xa7, 0x02);
export const reverseCommand = (): Buffer => command(0xa7, 0x04);

export const resetCommand = (toBootLoader: boolean): Buffer =>
  command(0xa8, 0x00, toBootLoader ? { 5: 1, 10: MARK, 12: 0x0a } : { 5: MARK });

/** A frame may restart before it has answered, so silence means nothing here. */
const restartDevice = (link: CommandLink) => link.transact(resetCommand(false));

const getRotationMode = async (link: CommandLink) =>
  (await link.transact(rotationCommand()))?.readUInt8(5) ?? 0;

/**
 * As in the other setters built on isAnswered, true means that a reply came, not that the frame
 * confirmed the value.
 */
const setRotationMode = (link: CommandLink, mode: number) =>
  isAnswered(link, command(0xa7, 0x00, { 3: 2, 5: mode }));

async function getReverseMode(link: CommandLink): Promise<boolean> {
  const reply = await link.transact(reverseCommand());
  // The link lets a reply with 0x83 through only if its bytes 5 and 6 name this command. Byte 5 is
  // then the group 0xa7, which would read as on without this check.
  return reply !== null && reply[2] !== 0x83 && reply[5] !== 0;
}

const setReverseMode = (link: CommandLink, on: boolean) => isAnswered(link, command(0xa7, 0x05, { 5: on }));

async function getTouchModeNew(
  link: CommandLink,
): Promise<Pick<DeviceSetup, "touchMode" | "enableLock" | "lockTouchMode">> {
  const reply = await link.transact(touchModeCommand());
  // Silence gives mode 3 here, whereas getDeviceInfo reports 0 for the same command.
  if (!reply) return { touchMode: 3, enableLock: false, lockTouchMode: 0 };
  const enableLock = isMarked(reply, 7);
  // The lock counts only when byte 7 is marked and byte 6 holds a mode from 1 to 4. With 2 in byte
  // 6 and the mark set, lockTouchMode is 1; it is a flag, not the locked mode.
  const isLocked = enableLock && [1, 2, 3, 4].includes(reply.readUInt8(6));
  return { touchMode: reply.readUInt8(5), enableLock, lockTouchMode: isLocked ? 1 : 0 };
}

const setTouchMode = (link: CommandLink, mode: number, lock: boolean) =>
  isAnswered(link, command(0xa4, 0x00, { 5: mode, 6: lock }));

const getUartMode = async (link: CommandLink) =>
  (await link.transact(command(0xa4, 0x17)))?.readUInt8(5) ?? 0;

const setUartMode = (link: CommandLink, mode: number) => isAnswered(link, command(0xa4, 0x16, { 5: mode }));

async function getTouchWidth(link: CommandLink) {
  const reply = await link.transact(command(0xa4, 0x19));
  // Without the mark in byte 5 the floats mean nothing. UNREAD_WIDTH then makes buildWidthList
  // offer no choices.
  if (!reply || !isMarked(reply, 5)) return { uartWidth: UNREAD_WIDTH, usbWidth: UNREAD_WIDTH };
  return { uartWidth: reply.readFloatLE(8), usbWidth: reply.readFloatLE(13) };
}

/**
 * Both widths travel in one command, so one that the caller omits is written as 0.
 */
const setTouchWidth = (link: CommandLink, uartWidth = 0, usbWidth = 0) =>
  isAnswered(link, command(0xa4, 0x1a, { 5: MARK, 8: f32(uartWidth), 13: f32(usbWidth) }));

const setVidPid = (link: CommandLink, vid: number, pid: number) =>
  isAnswered(link, command(0xa3, 0x05, { 5: le32(vid), 9: le32(pid) }));

/** The position that the frame answers; null from one that doesn't know the command. */
async function internetBoard(link: CommandLink, way: "read" | "write", position = 0): Promise<number | null> {
  const reply = await link.transact(command(0xa3, 0x09, { 4: way === "read", 5: position }));
  // 0x89 is the regular reply to 0x09; a bare acknowledgement counts as not knowing the command.
  // Position 0 is valid, so callers must compare with null.
  return reply?.[2] === 0x89 ? reply.readUInt8(5) : null;
}

/**
 * These four are sub-commands of group 0xa8, and flagEn uses the same one for reading and writing.
 */
const BLACK_TOUCH = 0x14;
const INK_TOUCH = 0x15;
const REJECTION = 0x16;
const OBJECT_SHAPE = 0x18;

/** Reads a switch, or writes it when given a value; not `ok` when the frame doesn't have it. */
async function flagEn(link: CommandLink, sub: number, written?: boolean) {
  // Byte 5 tells a write from a read, so switching off (false) must stay distinct from no value
  // (undefined).
  const reply = await link.transact(command(0xa8, sub, { 5: written !== undefined, 6: written }));
  if (!reply || !isMarked(reply, 4)) return { ok: false, value: written ?? false };
  // After a write the value is the one requested, not one read back from the frame.
  return { ok: true, value: written ?? reply[6] !== 0 };
}

const WIDTH_OPTIONS = [1, 2, 3, 4, 5, 6, 6.5, 7, 7.5, 8, 8.5, 9, 9.5, 10];
/** Far above any real width; a frame that was never set up may answer any number. */
const widestOption = 255;

/**
 * A width outside the standard options goes first, and whole steps from 11 up to just below it go
 * last: 12.5 gives "12.5", "1.0" to "10.0", "11.0", "12.0". The strict comparison keeps a width of
 * 12 from appearing twice.
 */
function buildWidthList(width: number): string[] {
  if (width === UNREAD_WIDTH) return [];
  // The copy keeps the additions for one width out of the shared options.
  const widths = [...WIDTH_OPTIONS];
  if (Number.isFinite(width)) {
    if (!widths.includes(width)) widths.unshift(width);
    for (let next = 11; next < width && next <= widestOption; next++) widths.push(next);
  }
  return widths.map((each) => each.toFixed(1));
}

const E_BOARD_LEFT = 1;
const E_BOARD_RIGHT = 2;
const E_BOARD_1T01 = 5;

/** By the page's radio number. Frames that know no position tell it by their product id. */
const netPlaces = [
  { position: 0, pid: 0x10 },
  { position: E_BOARD_LEFT, pid: 0x1a },
  { position: E_BOARD_RIGHT, pid: 0x1b },
  { position: E_BOARD_1T01, pid: 0x10 },
] as const;

async function getInternetRadio(link: CommandLink, vid: string): Promise<number> {
  const told = await internetBoard(link, "read");
  // With no position told, "1101 & 001A" gives radio 1. Radios 0 and 3 share product id 0x10, so
  // that id gives 0, the first match; a told position of 5 gives 3. No match is -1, which becomes
  // 0.
  const radio = netPlaces.findIndex(({ position, pid }) =>
    told === null ? vid === `1101 & 00${hex2(pid)}` : told === position,
  );
  return Math.max(radio, 0);
}

export async function getDeviceSetup(link: CommandLink, device: DeviceInfo | null): Promise<DeviceSetup> {
  // The text has the form "1101 & 0010", 11 characters, from which the first four and the last
  // four are cut below. Without a device it is empty and the default ids are shown.
  const ids = device?.vid ?? "";
  const rotation = await getRotationMode(link);
  const reverse = await getReverseMode(link);
  const touchMode = await getTouchModeNew(link);
  const uartMode = await getUartMode(link);
  const widths = await getTouchWidth(link);
  const internetRadio = await getInternetRadio(link, ids);
  const black = await flagEn(link, BLACK_TOUCH);
  const ink = await flagEn(link, INK_TOUCH);
  const rejection = await flagEn(link, REJECTION);
  const shape = await flagEn(link, OBJECT_SHAPE);
  return {
    ok: true,
    rotation,
    reverse,
    ...touchMode,
    closeTouchEn: device?.closeTouchEn ?? false,
    uartMode,
    ...widths,
    uartWidthOptions: buildWidthList(widths.uartWidth),
    usbWidthOptions: buildWidthList(widths.usbWidth),
    usbWidthEn: device?.usbWidth ?? false,
    vid: ids.slice(0, 4) || "1FF7",
    pid: ids.length >= 11 ? ids.slice(-4) : "0001",
    showVidOk: (device?.firmwareNum ?? 0) >= 4204,
    internetRadio,
    blackTouchSupported: black.ok,
    blackTouchEn: black.value,
    inkSupported: ink.ok,
    inkEn: ink.value,
    rejectionSupported: rejection.ok,
    rejectionEn: rejection.value,
    shapeSupported: shape.ok,
    shapeEn: shape.value,
  };
}

export const setupActions: Handlers<SetupActions> = {
  rotation: async (link, { mode }) => ({ ok: await setRotationMode(link, whole(mode)) }),
  reverse: async (link, { reverse }) => ({ ok: await setReverseMode(link, Boolean(reverse)) }),
  touchMode: async (link, { touchMode, lockTouchMode }) => ({
    ok: await setTouchMode(link, whole(touchMode), Boolean(lockTouchMode)),
  }),
  uartMode: async (link, { mode }) => ({ ok: await setUartMode(link, whole(mode)) }),
  touchWidth: async (link, { uartWidth, usbWidth }) => ({
    ok: await setTouchWidth(link, uartWidth, usbWidth),
  }),
  async vidPid(link, { vid, pid }) {
    const ok = await setVidPid(link, whole(vid), whole(pid));
    // The restart is sent only once the ids were answered, and its own reply doesn't affect the
    // result.
    if (ok) await restartDevice(link);
    return { ok };
  },
  async internetBoard(link, { radio }) {
    // A radio number outside the table falls back to the first place.
    const { position, pid } = netPlaces[whole(radio)] ?? netPlaces[0];
    // The position is tried first. Only a frame that doesn't know that command gets the product id
    // instead: radio 1 writes position 1, or else id 0x1a.
    const ok =
      (await internetBoard(link, "write", position)) !== null || (await setVidPid(link, TACTRA_APP_VID, pid));
    await restartDevice(link);
    return { ok };
  },
  // Boolean turns a missing value into false, so these four actions write and don't fall into
  // flagEn's reading mode.
  blackTouch: (link, { value }) => flagEn(link, BLACK_TOUCH, Boolean(value)),
  ink: (link, { value }) => flagEn(link, INK_TOUCH, Boolean(value)),
  rejection: (link, { value }) => flagEn(link, REJECTION, Boolean(value)),
  shape: (link, { value }) => flagEn(link, OBJECT_SHAPE, Boolean(value)),
};
