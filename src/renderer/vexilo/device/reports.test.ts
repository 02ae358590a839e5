/*
 * Feeds print reports with a fixed clock through `takeReport` and checks what reaches the shared
 * log.
 */
import { expect, test } from "vitest";
import { state } from "../core/state.ts";
import { takeReport } from "./reports.ts";

test("the USB log takes lines only while it is armed, and keeps the newest 500", () => {
  const print = (hex: string, text = "") =>
    takeReport({ type: "usbPrintf", hex, text }, new Date(2026, 0, 1, 9, 5, 7));
  print("00");
  state.usb.running = true;
  print(" ", " ");
  print("", " hello ");
  expect(state.usb.lines).toEqual(["[09:05:07] IN  hello"]);
  // With "hello" this makes 501 lines, so the oldest goes. The hex wins over "text".
  for (let line = 1; line <= 500; line++) print(String(line), "text");
  const { lines } = state.usb;
  expect([lines.length, lines[0], lines.at(-1)]).toEqual([500, "[09:05:07] IN  1", "[09:05:07] IN  500"]);
});
