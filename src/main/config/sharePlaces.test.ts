/*
 * Tests which stored cloud addresses are usable: only http and https ones, trimmed and without
 * closing slashes; others become empty.
 */
import { expect, test } from "vitest";
import { shareBaseUrl } from "./sharePlaces.ts";

test.each([
  [" http://share.example.org/a// ", "http://share.example.org/a"],
  ["https://share.example.org", "https://share.example.org"],
  ["ftp://share.example.org", ""],
  ["share", ""],
  ["  ", ""],
  [null, ""],
])("the cloud address %j is used as %j", (stored, address) => {
  expect(shareBaseUrl(stored)).toBe(address);
});
