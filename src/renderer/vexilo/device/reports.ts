// What the frame tells unasked: its hotkeys, and what its firmware prints.

import type { DeviceReport, HotkeyReport, TextReport } from "../../../shared/vexilo/device.ts";
import { hooks } from "../core/hooks.ts";
import { state } from "../core/state.ts";

const EHOTKEY_NONE = 0;
const EHOTKEY_DOWN = 1;
const EHOTKEY_MOVE = 2;
const EHOTKEY_UP = 3;
const maxLines = 500;

/**
 * Index -1 means that no key is lit; the session also passes it when the frame changes.
 */
export function highlightKey(index: number): void {
  state.hk.activeIndex = index;
  hooks.call("onHotkey");
}

function takeHotkey({ status, index }: HotkeyReport): void {
  if (status === EHOTKEY_DOWN || status === EHOTKEY_MOVE) highlightKey(index);
  else if (status === EHOTKEY_UP || status === EHOTKEY_NONE) highlightKey(-1);
}

function takePrint({ hex, text }: TextReport, now: Date): void {
  const { usb } = state;
  // Hex comes first; the text counts only when the hex is blank.
  const body = hex.trim() || text.trim();
  if (!usb.running || !body) return;
  usb.lines.push(`[${now.toTimeString().slice(0, 8)}] IN  ${body}`);
  // Below the limit the count is negative and `splice` removes nothing; at 501 lines it removes
  // the oldest one. The array is changed in place, so the open log dialog sees the same lines.
  usb.lines.splice(0, usb.lines.length - maxLines);
  usb.onLine?.();
}

export function takeReport(report: DeviceReport, now = new Date()): void {
  if (report.type === "hotkeyStatus") takeHotkey(report);
  else if (report.type === "usbPrintf") takePrint(report, now);
}
