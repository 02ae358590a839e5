/*
 * Checks how a path is shortened to fit, with a plain character count as the measure: the file
 * name's end is kept longest, and "…" alone remains at worst.
 */
import { expect, test } from "vitest";
import { compactPathText } from "./compactPath.ts";

test.each([
  ["C:\\images\\a.bin", 15, "C:\\images\\a.bin"],
  ["C:\\firmware\\2026\\frame.bin", 18, "C:\\firm…\\frame.bin"],
  ["/home/frame.bin", 11, "…/frame.bin"],
  ["/home/a-very-long-name-of-an-image.bin", 22, "/home…-of-an-image.bin"],
  ["a-very-long-name-of-an-image.bin", 20, "a-v…-of-an-image.bin"],
  ["/home/frame.bin", 5, "…"],
])("%s in %i characters", (path, room, shown) => {
  expect(compactPathText(path, (text) => text.length <= room)).toBe(shown);
});
