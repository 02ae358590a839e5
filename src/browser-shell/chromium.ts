import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { connectProtocol, type Protocol, type ProtocolConnection, type ProtocolSession } from "./protocol.ts";

export interface PageTarget {
  id: string;
  session: ProtocolSession;
  /** The Chromium that it belongs to. */
  browser: ProtocolSession;
  /** Settles when the page is gone, whoever closed it. */
  closed: Promise<void>;
  /** What the desktop knows its window by, where that is an application's. */
  windowName?: string;
}

type PageOptions = Pick<
  Protocol.Target.createTargetParameters,
  "left" | "top" | "width" | "height" | "browserContextId"
>;

export interface Chromium {
  headless: boolean;
  userAgent: string;
  browser: ProtocolSession;
  /** A page that waits for runIfWaitingForDebugger before it does anything. */
  openPage(options: PageOptions): Promise<PageTarget>;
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
  "--disable-popup-blocking",
  "--disable-session-crashed-bubble",
  "--disable-back-forward-cache",
  "--disable-features=Translate,LocalNetworkAccessChecks,MediaRouter,OptimizationHints,AutofillServerCommunication",
  "--hide-crash-restore-bubble",
  // Its bars, such as the one about a recording, would take their height from the page.
  "--disable-infobars",
  "--password-store=basic",
  "--use-mock-keychain",
  // As in Electron, pages may load modules and workers from files, and play sounds unasked.
  "--allow-file-access-from-files",
  "--autoplay-policy=no-user-gesture-required",
];

const requiredSwitches = ({ profile }: ChromiumOptions): string[] => [
  `--user-data-dir=${profile}`,
  // Chromium refuses to run its sandbox as root.
  ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
];

/** On a display nothing of the browser may show through. */
const displaySwitches = [
  // No menus, no keys that save, print or open windows, no hint on how to leave full screen.
  "--force-app-mode",
  "--disable-pinch",
  // The program has chosen the screen to capture.
  "--auto-select-screen-capture-source",
  // Every window appears at once, and empty; so it does as a speck in a corner.
  "--window-size=1,1",
  "--window-position=30000,30000",
];

function allSwitches(options: ChromiumOptions): string[] {
  const { headless, switches } = options;
  const all = [...requiredSwitches(options), ...ownSwitches];
  if (headless)
    all.push("--headless", "--disable-gpu", "--hide-scrollbars", "--auto-accept-this-tab-capture");
  else all.push(...displaySwitches);
  if (headless && !switches.some((each) => each.startsWith("--screen-info"))) {
    all.push("--screen-info={1920x1080}");
  }
  return [...all, ...switches];
}

/** Hands out the sessions of new pages, and closes what pages themselves open. */
function watchPages(browser: ProtocolConnection) {
  const ignoreEnd = () => {};
  const closings = new Map<string, () => void>();
  let take: ((page: PageTarget) => void) | undefined;
  let turn: Promise<unknown> = Promise.resolve();

  /** The opener stands still until its new window runs, so that one runs, but gets nothing to load. */
  function closePopup({ id, session }: PageTarget): void {
    session.send("Fetch.enable").catch(ignoreEnd);
    session.send("Runtime.runIfWaitingForDebugger").catch(ignoreEnd);
    browser.send("Target.closeTarget", { targetId: id }).catch(ignoreEnd);
  }

  browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
    const closed = new Promise<void>((resolve) => closings.set(sessionId, resolve));
    const page = { id: targetInfo.targetId, session: browser.session(sessionId), browser, closed };
    if (targetInfo.openerId) {
      closePopup(page);
    } else if (take) {
      take(page);
      take = undefined;
    } else {
      page.session.send("Runtime.runIfWaitingForDebugger").catch(ignoreEnd);
    }
  });

  browser.on("Target.detachedFromTarget", ({ sessionId }) => {
    closings.get(sessionId)?.();
    closings.delete(sessionId);
  });

  return {
    /** One after the other, since a new page doesn't tell who asked for it. */
    next(open: () => Promise<unknown>): Promise<PageTarget> {
      const page = turn.then(
        () =>
          new Promise<PageTarget>((resolve, reject) => {
            take = resolve;
            open().catch(reject);
          }),
      );
      turn = page.catch(ignoreEnd);
      return page;
    },
  };
}

/** A window of an application begins with a page of its own, which would push aside what is loaded too early. */
async function loadFirstPage({ send, on }: ProtocolSession): Promise<void> {
  const loaded = new Promise<void>((resolve) => on("Page.loadEventFired", () => resolve()));
  await Promise.all([send("Page.enable"), send("Runtime.runIfWaitingForDebugger")]);
  // It may have loaded before anybody listened. The question fails where the page arrives over it.
  const expression = "location.protocol === 'data:' && document.readyState === 'complete'";
  const answer = await send("Runtime.evaluate", { expression }).catch(() => undefined);
  if (!answer?.result.value) await loaded;
}

/** Pages here are in Chinese or English as their readers want it. */
function forbidTranslation(profile: string): void {
  const preferences = join(profile, "Default/Preferences");
  if (existsSync(preferences)) return;
  mkdirSync(dirname(preferences), { recursive: true });
  writeFileSync(preferences, JSON.stringify({ translate: { enabled: false } }));
}

export async function launchChromium(options: ChromiumOptions, onEnd: () => void): Promise<Chromium> {
  const program = process.env.CHROMIUM_PATH ?? "chromium";
  if (!options.headless) forbidTranslation(options.profile);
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
  const pages = watchPages(browser);
  await Promise.race([
    failed,
    browser.send("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "page" }],
    }),
  ]);

  // Chromium remembers every name, so the next run takes the same ones.
  const namePrefix = createHash("sha256").update(options.profile).digest("hex").slice(0, 8);
  let windowCount = 0;

  return {
    headless: options.headless,
    userAgent: (await browser.send("Browser.getVersion")).userAgent,
    browser,
    async openPage(page) {
      if (options.headless || page.browserContextId) {
        return pages.next(() =>
          browser.send("Target.createTarget", { url: "about:blank", newWindow: true, ...page }),
        );
      }
      // Only a window that Chromium takes for an application's comes without tabs and an address.
      // Its first address becomes a part of the window's class.
      const windowName = `${namePrefix}-${++windowCount}-window`;
      const args = [...requiredSwitches(options), `--app=data:text/html;name=${windowName},`];
      const opened = await pages.next(async () => spawn(program, args, { stdio: "ignore" }));
      await loadFirstPage(opened.session);
      return { ...opened, windowName };
    },
    async end() {
      await browser.send("Browser.close").catch(() => {});
      await ended;
    },
  };
}
