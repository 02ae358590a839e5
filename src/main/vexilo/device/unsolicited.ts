import type { DeviceReport } from "../../../shared/vexilo/device.ts";
import { hexBuf, isDeviceText, isHotkeyEvent } from "./reports.ts";

/** What the pages are told of a report that a frame sent unasked; null for one that doesn't concern them. */
export function toDeviceReport(report: Buffer): DeviceReport | null {
  if (isHotkeyEvent(report)) {
    const isCalPoint = report[4] === 1;
    const at = isCalPoint ? 6 : 16;
    return {
      type: isCalPoint ? "hotkeyCalPoint" : "hotkeyStatus",
      status: report.readUInt8(5),
      index: report.readUInt8(6),
      x: report.readUInt16LE(at),
      y: report.readUInt16LE(at + 2),
    };
  }
  if (!isDeviceText(report)) return null;
  const printed = report.subarray(2, report.findLastIndex((byte) => byte !== 0) + 1);
  return { type: "usbPrintf", text: printed.toString("utf8"), hex: hexBuf(printed, 32) };
}
