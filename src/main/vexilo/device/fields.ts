// Writes and reads the fields of reports. A command names its fields by their offsets, the report id being byte 0:
//
//   command(0xa4, 0x1a, { 5: MARK, 8: f32(uartWidth), 13: f32(usbWidth) })
//
// Both byte orders occur, even within one report, so every wider field says its own.

import { blankCommand } from "../../hid/commands.ts";
import { BOOT_REPORT } from "./reports.ts";

/** A number is one byte and a boolean 1 or 0. */
export type Fields = Record<number, number | boolean | ArrayLike<number> | undefined>;

/** In a command it confirms what the frame wouldn't do without; in a reply it marks the fields beside it as valid. */
export const MARK = [0xaa, 0x55] as const;

export function command(group: number, sub: number, fields: Fields = {}): Buffer {
  const report = blankCommand(group, sub);
  for (const [at, value] of Object.entries(fields)) {
    report.set(typeof value === "object" && value !== null ? value : [Number(value)], Number(at));
  }
  return report;
}

export const bootCommand = (sub: number, fields: Fields = {}): Buffer =>
  command(0xa0, sub, { 0: BOOT_REPORT, ...fields });

/** What a page has sent as a whole number; 0 when it is none. */
export const whole = (value: unknown): number => Number(value) | 0;

export const le16 = (value = 0): number[] => [value & 0xff, (value >> 8) & 0xff];
export const be16 = (value = 0): number[] => le16(value).reverse();
export const le32 = (value = 0): number[] => [...le16(value), ...le16(value >> 16)];

export function f32(value = 0): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeFloatLE(Number(value) || 0);
  return bytes;
}

export const ascii = (text: string): Buffer => Buffer.from(text, "latin1");

export const isMarked = (report: Buffer, at: number): boolean =>
  report[at] === MARK[0] && report[at + 1] === MARK[1];

/** Frames fill the end of a text field with zero bytes or with blanks. */
export const textAt = (report: Buffer, at: number, length: number): string =>
  report
    .toString("latin1", at, at + length)
    .replace(/\0.*/s, "")
    .trimEnd();
