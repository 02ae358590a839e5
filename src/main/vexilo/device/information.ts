/*
 * Questions a frame over its link and assembles the replies into one DeviceInfo record.
 * getDeviceInfo sends its commands one after another and starts with the version, because the
 * firmware number found there decides whether the factory date is asked for and which reader
 * parses the board list. Silence on a needed command ends the reading with a coded error, while
 * the other answers have fallbacks. The small command builders and reply readers are separate so
 * that probing and setup can share them.
 */
import type { DeviceInfo } from "../../../shared/vexilo/device.ts";
import { command, isMarked, textAt } from "./fields.ts";
import type { CommandLink } from "./link.ts";
import { hex2, hex2low } from "./reports.ts";

const TOUCH_MODE_LABEL: Record<number, string> = {
  1: " (Mouse)",
  2: " (S-Touch)",
  3: " (M-Touch)",
  4: " (OFF)",
};
/**
 * In the older list a letter is a whole entry of one byte; other entries are two decimal digits.
 */
const OLD_BOARD_LETTER: Record<string, number> = { A: 64, B: 32, C: 48, D: 56, E: 24, F: 40 };
/** How the version reply says that the firmware has a feature. */
const PRESENT = 0xaf;
const factoryDateSince = 4400;
const newBoardListSince = 4500;

export const boardTypeCommand = (): Buffer => command(0xa3, 0x01);
/**
 * Byte 3 holds the length of the text that starts at byte 5. An empty model is still an answer,
 * and getDeviceInfo then takes the listed name.
 */
export const modelOf = (boardType: Buffer): string => textAt(boardType, 5, boardType.readUInt8(3));

export const lampsCommand = (): Buffer => command(0xa5, 0x00);
export const lampCountsOf = (lamps: Buffer) => ({
  xLampNo: lamps.readUInt16LE(6),
  yLampNo: lamps.readUInt16LE(8),
});

export const touchModeCommand = (): Buffer => command(0xa4, 0x04);

const failure = (message: string, code: "NO_REPLY" | "BAD_ACK") =>
  Object.assign(new Error(message), { code });

/** Reads one entry of a board list: its lamp count, NaN for none, and how many bytes it takes. */
type BoardReader = (lamps: Buffer, at: number) => [count: number, length: number];

const newBoard: BoardReader = (lamps, at) => [lamps.readUInt8(at), 1];

/**
 * The bytes "A16" give 64 from one byte, then 16 from two. A pair that is no number gives NaN,
 * which the caller drops while still moving on by two.
 */
const oldBoard: BoardReader = (lamps, at) => {
  const pair = lamps.toString("latin1", at, at + 2);
  const ofLetter = OLD_BOARD_LETTER[pair.charAt(0)];
  return ofLetter ? [ofLetter, 1] : [Number.parseInt(pair, 10), 2];
};

/** Bytes 16 to 55 hold the list of X, a zero byte, and the list of Y. */
function parseBoards(lamps: Buffer, readBoard: BoardReader): { boardsX: number[]; boardsY: number[] } {
  // Both calls of list share this position, so X must be read before Y. Each call ends by stepping
  // over the zero byte that stopped it.
  let at = 16;
  function list(): number[] {
    const counts: number[] = [];
    while (at < 56 && lamps[at] !== 0) {
      const [count, length] = readBoard(lamps, at);
      if (!Number.isNaN(count)) counts.push(count);
      at += length;
    }
    at += 1;
    return counts;
  }
  return { boardsX: list(), boardsY: list() };
}

const boardText = (side: "X" | "Y", counts: number[]) =>
  counts.length > 0 ? `[${side}:${counts.join("+")}]` : "";

/**
 * Empty parts are dropped, so "4500", "0102" and "" give "4500 | 0102" with no loose separator.
 */
const joined = (...parts: string[]) => parts.filter(Boolean).join(" | ");

/**
 * Version digits are the hex digits of the bytes, high byte first: 0x45 at 23 and 0x00 at 22 give
 * "4500", which is then read as the decimal number 4500. Setup cuts and compares the `vid` text by
 * position and upper case, so its form must stay.
 */
function readVersion(reply: Buffer) {
  const digits = (hex: typeof hex2, ...places: number[]) =>
    places.map((at) => hex(reply.readUInt8(at))).join("");
  const firmwareV = digits(hex2low, 23, 22);
  return {
    touchPoints: reply.readUInt8(11),
    mcuType: reply.readUInt8(12),
    bootloaderV: digits(hex2low, 47, 46),
    secondSum: reply[50] === 0xaa ? digits(hex2, 49, 48) : "",
    shown: {
      checkSum: digits(hex2, 9, 8),
      usbWidth: reply[13] !== 0,
      autoRAgc: reply[14] === PRESENT,
      closeTouchEn: reply[15] === PRESENT,
      triEdge: reply[16] === PRESENT,
      // The vendor's high byte comes first, the product's last.
      vid: `${digits(hex2, 18, 19)} & ${digits(hex2, 21, 20)}`,
      firmwareV,
      firmwareNum: Number.parseInt(firmwareV, 10) || 0,
      build: textAt(reply, 24, 20),
    },
  };
}

/** Fails, with a `code`, when the frame leaves one of the needed commands unanswered. */
export async function getDeviceInfo(
  link: CommandLink,
  listed: { no?: number; name?: string } = {},
): Promise<DeviceInfo> {
  async function needed(label: string, question: Buffer): Promise<Buffer> {
    const reply = await link.transact(question);
    if (!reply) throw failure(`${label} failed`, "NO_REPLY");
    return reply;
  }

  const versionReply = await needed("CMD_VERSION_GET", command(0xa3, 0x00));
  // 0x80 marks the regular reply to sub-command 0x00. The link also accepts a bare acknowledgement
  // or an echo, and those would be misread as version data.
  if (versionReply[2] !== 0x80) throw failure("CMD_VERSION_GET bad ack", "BAD_ACK");
  const { shown, ...version } = readVersion(versionReply);
  const boardType = await needed("CMD_BOART_TYPE_GET", boardTypeCommand());
  const lamps = await needed("CMD_LAMP_GET", lampsCommand());
  const magn = await needed("CMD_MAGN_GET", command(0xa8, 0x10));
  const factory = shown.firmwareNum >= factoryDateSince ? await link.transact(command(0xa3, 0x08)) : null;
  const mcu = await needed("CMD_MCU_ID_GET", command(0xa8, 0x13));
  // The reply is ignored, so silence here doesn't fail the reading.
  await link.transact(command(0xa8, 0x15, { 5: 0 }));
  const touchMode = (await link.transact(touchModeCommand()))?.readUInt8(5) ?? 0;

  const model = modelOf(boardType);
  const hardware = isMarked(boardType, 57) ? textAt(boardType, 60, boardType.readUInt8(59)) : "";
  // Byte 56, just behind the list, can announce the new form on firmware below 4500 too.
  const isNewList = shown.firmwareNum >= newBoardListSince || isMarked(lamps, 56);
  const boards = parseBoards(lamps, isNewList ? newBoard : oldBoard);
  // The four bytes are joined as decimal numbers, so 1, 2, 3, 4 become "1234".
  const magnText = magn[2] === 0x90 ? magn.subarray(5, 9).join("") : "";
  return {
    no: listed.no || 1,
    name: model || listed.name || "",
    path: link.path(),
    kind: "app",
    model,
    ...shown,
    fw: joined(shown.firmwareV, version.bootloaderV, hardware),
    sum: joined(shown.checkSum, version.secondSum, magnText, String(version.mcuType)),
    points: `${version.touchPoints}${TOUCH_MODE_LABEL[touchMode] ?? ""}`,
    touchMode,
    factory: factory ? textAt(factory, 5, 20) : "",
    sn: "",
    mcuId: mcu[2] === 0x93 ? mcu.toString("hex", 5, 5 + mcu.readUInt8(3)).toUpperCase() : "",
    ...lampCountsOf(lamps),
    ...boards,
    board: boardText("X", boards.boardsX),
    boardX: boardText("X", boards.boardsX),
    boardY: boardText("Y", boards.boardsY),
    minAdc: lamps.readUInt8(11),
    errAdc: lamps.readUInt8(14),
    obqErrAdc: lamps.readUInt8(15),
    magn: {
      xF: magn.readUInt8(10),
      xM: magn.readUInt8(6),
      xB: magn.readUInt8(9),
      yF: magn.readUInt8(12),
      yM: magn.readUInt8(8),
      yB: magn.readUInt8(11),
    },
  };
}
