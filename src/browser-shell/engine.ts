/*
 * Holds the running engine, a main Chromium and the page links, for the rest of the shell.
 * startEngine must have resolved before engine() is called. Chromiums launched later for
 * partitions join a list, from which endEngine ends them too.
 */
import { join } from "node:path";
import { type Chromium, type ChromiumOptions, launchChromium } from "./chromium.ts";
import { listenForPages, type PageLinks } from "./pageLinks.ts";

interface Engine {
  chromium: Chromium;
  links: PageLinks;
  /** A Chromium keeps only one storage on disk, so a partition that lasts needs one of its own. */
  launchFor(partition: string): Promise<Chromium>;
}

let running: Engine | undefined;
const further: Promise<Chromium>[] = [];

export async function startEngine(options: ChromiumOptions, onEnd: () => void): Promise<Engine> {
  const launch = (profile: string, ended: () => void) => launchChromium({ ...options, profile }, ended);
  const [chromium, links] = await Promise.all([launch(options.profile, onEnd), listenForPages()]);
  running = {
    chromium,
    links,
    launchFor(partition) {
      // A slash becomes %2F, so "a/b" stays one folder below Partitions.
      const launched = launch(
        join(options.profile, "../Partitions", encodeURIComponent(partition)),
        () => {},
      );
      further.push(launched);
      return launched;
    },
  };
  return running;
}

export function engine(): Engine {
  if (!running) throw new Error("Cannot create BrowserWindow before app is ready");
  return running;
}

/** Chromium saves what pages have stored. */
export async function endEngine(): Promise<void> {
  // A launch still under way is awaited, then ended; one that failed doesn't keep the others from
  // ending.
  await Promise.allSettled([running?.chromium, ...further].map(async (each) => (await each)?.end()));
}
