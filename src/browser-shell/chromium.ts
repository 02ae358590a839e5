import { spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { connectProtocol, type Protocol, type ProtocolConnection, type ProtocolSession } from "./protocol.ts";

export interface PageTarget {
  id: string;
  session: ProtocolSession;
}

export interface Chromium {
  headless: boolean;
  browser: ProtocolSession;
  /** A page that waits for runIfWaitingForDebugger before it does anything. */
  openPage(options: Omit<Protocol.Target.createTargetParameters, "url">): Promise<PageTarget>;
  /** Hears of windows that a page tried to open; the shell closes them before they load anything. */
  onPopup(listener: (openerId: string) => void): void;
  end(): Promise<void>;
}

export interface ChromiumOptions {
  /** Its folder of cookies, storage and caches. */
  profile: string;
  headless: boolean;
  switches: string[];
}

/** Much of this is for the many things that a browser does beside showing pages. */
const ownSwitches = [
  "--remote-debugging-pipe",
  "--no-startup-window",
  "--no-first-run",
  "--no-default-browser-check",
  "--no-service-autorun",
  "--disable-breakpad",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-extensions",
  "--disable-sync",
  "--disable-session-crashed-bubble",
  "--disable-back-forward-cache",
  "--disable-features=Translate,LocalNetworkAccessChecks,MediaRouter,OptimizationHints",
  "--hide-crash-restore-bubble",
  "--password-store=basic",
  "--use-mock-keychain",
  // As in Electron, pages may load modules and workers from files, and play sounds unasked.
  "--allow-file-access-from-files",
  "--autoplay-policy=no-user-gesture-required",
];

function allSwitches({ profile, headless, switches }: ChromiumOptions): string[] {
  const all = [...ownSwitches, `--user-data-dir=${profile}`];
  if (headless) all.push("--headless", "--disable-gpu", "--hide-scrollbars");
  if (headless && !switches.some((each) => each.startsWith("--screen-info"))) {
    all.push("--screen-info={1920x1080}");
  }
  // Chromium refuses to run its sandbox as root.
  if (process.getuid?.() === 0) all.push("--no-sandbox", "--test-type");
  return [...all, ...switches];
}

/** Sessions of pages come as events, which may overtake the answer that names the page. */
function watchTargets(browser: ProtocolConnection) {
  const known = new Map<string, PageTarget>();
  const awaited = new Map<string, (target: PageTarget) => void>();
  let onPopup: (openerId: string) => void = () => {};

  /** The opener stands still until its new window runs, so that one runs, but gets nothing to load. */
  function closePopup({ id, session }: PageTarget): void {
    const steps = [
      session.send("Fetch.enable"),
      session.send("Runtime.runIfWaitingForDebugger"),
      browser.send("Target.closeTarget", { targetId: id }),
    ];
    for (const step of steps) step.catch(() => {});
  }

  browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
    const target = { id: targetInfo.targetId, session: browser.session(sessionId) };
    if (targetInfo.openerId) {
      closePopup(target);
      onPopup(targetInfo.openerId);
      return;
    }
    const take = awaited.get(target.id);
    awaited.delete(target.id);
    if (take) take(target);
    else known.set(target.id, target);
  });

  return {
    onPopup(listener: typeof onPopup): void {
      onPopup = listener;
    },
    find(id: string): Promise<PageTarget> {
      const target = known.get(id);
      known.delete(id);
      return target ? Promise.resolve(target) : new Promise((resolve) => awaited.set(id, resolve));
    },
  };
}

export async function launchChromium(options: ChromiumOptions, onEnd: () => void): Promise<Chromium> {
  const program = process.env.CHROMIUM_PATH ?? "chromium";
  const child = spawn(program, allSwitches(options), {
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    // Ctrl+C in a terminal is for the host alone; Chromium ends when the host has closed the pipes.
    detached: true,
  });
  const failed = new Promise<never>((_resolve, reject) => child.once("error", reject));
  const ended = new Promise<void>((resolve) => child.once("exit", () => resolve()));
  ended.then(onEnd);

  const [, , , output, input] = child.stdio;
  const browser = connectProtocol(output as Writable, input as Readable);
  const targets = watchTargets(browser);
  await Promise.race([
    failed,
    browser.send("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "page" }],
    }),
  ]);

  return {
    headless: options.headless,
    browser,
    async openPage(page) {
      const { targetId } = await browser.send("Target.createTarget", { url: "about:blank", ...page });
      return targets.find(targetId);
    },
    onPopup: targets.onPopup,
    async end() {
      await browser.send("Browser.close").catch(() => {});
      await ended;
    },
  };
}
