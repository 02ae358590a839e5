/*
 * Builds the reports that are sent to a board, and picks values out of its replies at fixed byte
 * offsets. Each command starts as a zero-filled buffer of the report length with 0xfd, group and
 * sub in front, so a builder sets only what differs from that. `ask` sends a command over the link
 * and lets only a matching reply through; the parsers work on bytes of such replies.
 */
import { type BoardLink, repliesTo } from "./link.ts";
import { reportLength, u16 } from "./parser.ts";

export function blankCommand(group: number, sub: number): Buffer {
  const command = Buffer.alloc(reportLength);
  command[0] = 0xfd;
  command[1] = group;
  command[2] = sub;
  return command;
}

export const descriptorCommand = () => blankCommand(0xa3, 0x01);
export const informationCommand = () => blankCommand(0xa9, 0x00);
export const activeAreaCommand = () => blankCommand(0xa5, 0x00);

/** Makes the board send the outlines of large contacts. */
export function enableObjectShapeCommand(): Buffer {
  const command = blankCommand(0xa8, 0x18);
  command[5] = 1;
  command[6] = 1;
  return command;
}

export function positionCommand(position: number): Buffer {
  const command = blankCommand(0xa9, 0x01);
  command[3] = 1;
  // Only the low eight bits go out: 300 would arrive as 44.
  command[5] = position & 0xff;
  return command;
}

export function lampPacket(lamp: number): Buffer {
  const command = blankCommand(0xa9, 0x0c);
  command[3] = 2;
  command[5] = lamp;
  return command;
}

/** The board's information; none when it stayed silent or merely acknowledged the question. */
export async function ask(link: BoardLink, command: Buffer): Promise<Uint8Array | null> {
  // The link also settles a command with a general acknowledgement, which carries no information,
  // so the reply is matched with the command once more.
  const reply = await link.transact(command);
  return reply && repliesTo(command, reply) ? reply : null;
}

export function parseDesc(reply: Uint8Array): string {
  // Byte 3 is the length of the text: with 4 it is bytes 5 to 8. Zeros at its end are dropped,
  // zeros inside stay.
  const text = reply.subarray(5, 5 + reply[3]!);
  return new TextDecoder().decode(text).replace(/\0+$/, "");
}

export interface Size {
  widthMm: number;
  heightMm: number;
}

function sizeAt(reply: Uint8Array, at: number): Size | null {
  const size = { widthMm: u16(reply, at), heightMm: u16(reply, at + 2) };
  // A 0 in either field counts as no size: 1200 by 0 gives null.
  return size.widthMm > 0 && size.heightMm > 0 ? size : null;
}

export const physicalSize = (information: Uint8Array) => sizeAt(information, 12);
export const activeAreaSize = (reply: Uint8Array) => sizeAt(reply, 52);

export const isInteractive = (information: Uint8Array) => information[5] === 1;
export const positionOf = (information: Uint8Array) => information[6]!;

const hex4 = (value: number) => (value & 0xffff).toString(16).toUpperCase().padStart(4, "0");

/**
 * Release 0x102, a checksum of 0xABCD, vendor 0x1234 and product 0x5678 give "0102&ABCD |
 * 1234&5678". A release of 0 or missing information leaves its part out.
 */
export function idLine(
  board: { vendorId: number; productId: number; release: number },
  information: Uint8Array | null,
): string {
  const release = board.release === 0 ? "" : `${hex4(board.release)}&`;
  const checksum = information ? `${hex4(u16(information, 16))} | ` : "";
  return `${release}${checksum}${hex4(board.vendorId)}&${hex4(board.productId)}`;
}
