import { findChromium } from "../../scripts/chromium.mjs";

export function chromiumPath(): string {
  const path = findChromium();
  if (!path) throw new Error("No Chromium found; install it or set CHROMIUM_PATH");
  return path;
}
