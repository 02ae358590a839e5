/*
 * Checks that the switch, the program's name or the bundle's identifier is each enough for the
 * meeting edition, while a longer identifier that merely begins alike isn't.
 */
import { expect, test } from "vitest";
import { isMeetingLaunch, type Launch } from "./edition.ts";

test.each<[Partial<Launch>, boolean]>([
  [{}, false],
  [{ args: ["quillet", "--meeting"] }, true],
  [{ appName: "Orvanta" }, true],
  [{ bundleInfo: "<key>CFBundleIdentifier</key>\n<string>com.pellmar.orvanta</string>" }, true],
  [{ bundleInfo: "<string>com.pellmar.orvanta.helper</string>" }, false],
])("the launch %o starts the meeting edition: %s", (launch, meeting) => {
  expect(isMeetingLaunch({ args: ["quillet"], appName: "Quillet", bundleInfo: "", ...launch })).toBe(meeting);
});
