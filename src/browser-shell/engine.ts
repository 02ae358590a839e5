import { type Chromium, type ChromiumOptions, launchChromium } from "./chromium.ts";
import { listenForPages, type PageLinks } from "./pageLinks.ts";

interface Engine {
  chromium: Chromium;
  links: PageLinks;
}

let running: Engine | undefined;

export async function startEngine(options: ChromiumOptions, onEnd: () => void): Promise<Engine> {
  const [chromium, links] = await Promise.all([launchChromium(options, onEnd), listenForPages()]);
  running = { chromium, links };
  return running;
}

export function engine(): Engine {
  if (!running) throw new Error("Cannot create BrowserWindow before app is ready");
  return running;
}

/** Chromium saves what pages have stored. */
export async function endEngine(): Promise<void> {
  await running?.chromium.end();
}
