/*
 * Holds isPermitted to a table: the program's own page may have audio alone or the display
 * capture, and any other row is refused.
 */
import { expect, test } from "vitest";
import { pageAddress } from "./appFiles.ts";
import { isPermitted } from "./permissions.ts";

const ours = pageAddress("classroom", { v: "1" });

// The empty list needs its own row, since `every` holds for it.
test.each([
  ["media", ours, ["audio"], true],
  ["display-capture", ours, ["video"], true],
  ["media", ours, ["audio", "video"], false],
  ["media", ours, [], false],
  ["geolocation", ours, [], false],
  ["media", "file:///tmp/page.html", ["audio"], false],
  ["display-capture", "https://example.org/", ["video"], false],
  ["display-capture", "", ["video"], false],
])("%s for %s with %j: %s", (permission, address, media, granted) => {
  expect(isPermitted(permission, address, media)).toBe(granted);
});
