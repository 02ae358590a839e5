// Host and frame exchange reports of 64 bytes: report id, group, sub-command, then each command's own fields.

export const REPORT_LENGTH = 64;
const APP_REPORT = 0xfd;
export const BOOT_REPORT = 0xfb;

export const TACTRA_APP_VID = 0x1101;

/** The sub-command of the regular reply. */
export const replySub = (sub: number): number => (sub + 0x80) & 0xff;

/** The sub-command by which a frame merely acknowledges any command of a group. */
const ACKNOWLEDGED = 0x02;

const toBytes = (data: ArrayLike<number> | null | undefined): Buffer =>
  Buffer.from(Uint8Array.from(data ?? []).buffer);

const isReportId = (byte: number | undefined) => byte === APP_REPORT || byte === BOOT_REPORT;

/** The report in what a device has sent, which on some systems comes behind a zero byte. */
export function normalize(data: ArrayLike<number> | null | undefined): Buffer | null {
  const bytes = toBytes(data);
  const start = bytes[0] === 0 ? 1 : 0;
  if (!isReportId(bytes[start]) || bytes.length < start + REPORT_LENGTH) return null;
  return bytes.subarray(start, start + REPORT_LENGTH);
}

export const isBulkData = (report: Uint8Array): boolean => report[1] === 0x04 || report[1] === 0x84;
export const isDeviceText = (report: Uint8Array): boolean => report[1] === 0xfa;
export const isHotkeyEvent = (report: Uint8Array): boolean => report[1] === 0xab && report[2] === 0x02;

const otherUnsolicitedGroups = new Set([0x01, 0x02, 0x03, 0x07, 0xfd]);

/** To be asked before isAck, which would take a hotkey event for the reply to any hotkey command. */
export function isUnsolicited(report: Uint8Array): boolean {
  const [, group, sub] = report;
  if (group === undefined || sub === undefined) return true;
  if (isBulkData(report) || isDeviceText(report) || isHotkeyEvent(report)) return true;
  return otherUnsolicitedGroups.has(group) || ((group === 0xac || group === 0xa6) && sub === 0x00);
}

export function isAck(command: Uint8Array, report: Uint8Array): boolean {
  const [id, group, sub = 0] = command;
  if (report.length < 7 || report[0] !== id) return false;
  if (report[1] === group && [replySub(sub), ACKNOWLEDGED, sub].includes(report[2]!)) return true;
  // A report of another group may name the command that it answers.
  return report[5] === group && report[6] === sub;
}

export const hex2low = (value: number): string => (value & 0xff).toString(16).padStart(2, "0");
export const hex2 = (value: number): string => hex2low(value).toUpperCase();

/** The first bytes, as "fd a3 00". */
export const hexBuf = (bytes: Uint8Array, count = 24): string =>
  Array.from(bytes.subarray(0, count), hex2low).join(" ");
