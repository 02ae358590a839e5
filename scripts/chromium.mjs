/*
 * Finds an installed Chromium-based browser among candidate paths, listed once on loading from
 * PATH and from usual places on macOS and Windows.
 */
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const names = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];
/**
 * Folders of PATH go before names: google-chrome in an earlier folder wins over chromium in a
 * later one.
 */
const places = [
  ...(process.env.PATH ?? "").split(delimiter).flatMap((folder) => names.map((name) => join(folder, name))),
  "/Applications/Chromium.app/Contents/MacOS/Chromium",
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  `${process.env.PROGRAMFILES}\\Google\\Chrome\\Application\\chrome.exe`,
  `${process.env["PROGRAMFILES(X86)"]}\\Microsoft\\Edge\\Application\\msedge.exe`,
];

/** The installed Chromium: the setting CHROMIUM_PATH, else the first one found; undefined without one. */
export const findChromium = () => process.env.CHROMIUM_PATH || places.find((file) => existsSync(file));
