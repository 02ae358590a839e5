/*
 * Holds names as phones may send them against the names they are saved under.
 */
import { expect, test } from "vitest";
import { sanitizeFileName } from "./uploadedFile.ts";

// In "a:b%00?.txt. ." the colon, the decoded zero character and the question mark each become "_",
// and the dots and the blank at the end go.
test.each([
  ["..%2F..%2Fa.txt", "a.txt"],
  [String.raw`..\..\a.txt`, "a.txt"],
  ["%E4%BD%9C%E4%B8%9A.pdf", "作业.pdf"],
  ["100%.txt", "100%.txt"],
  ["a:b%00?.txt. .", "a_b__.txt"],
  ["CON.txt", "_CON.txt"],
  ["lpt1.tar.gz", "_lpt1.tar.gz"],
  ["console.txt", "console.txt"],
  ["Anna%20%E2%80%AEfdp.exe", "Anna fdp.exe"],
  ["\u061ccom\u200e1\u200f\u202a\u202b\u202c.\u202d\u2066\u2067\u2068\u2069", "_com1"],
  ["a/..", "file.bin"],
  ["", "file.bin"],
])("%s is saved as %s", (given, name) => {
  expect(sanitizeFileName(given)).toBe(name);
});
