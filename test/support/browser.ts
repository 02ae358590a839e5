import { type Browser, chromium } from "playwright-core";
import { findChromium } from "../../scripts/chromium.mjs";

export function chromiumPath(): string {
  const path = findChromium();
  if (!path) throw new Error("No Chromium found; install it or set CHROMIUM_PATH");
  return path;
}

/** Nothing beyond this machine is found. Chromium calls on its maker even with background networking off. */
export const loopbackOnly = [
  "--no-proxy-server",
  "--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE *.localhost, EXCLUDE 127.*",
];

/** Every test that needs a browser of its own takes it from here. */
export function launchBrowser(switches: string[] = []): Promise<Browser> {
  return chromium.launch({ executablePath: chromiumPath(), args: [...loopbackOnly, ...switches] });
}
