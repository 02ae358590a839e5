import type { HookList } from "../shared/hooks.ts";

/** How long a page may take to end its recording and to save its work before the program ends without it. */
const pageLimitMs = 30_000;
/** A page that is still starting doesn't listen yet, and one that has crashed has forgotten. */
const askAgainMs = 1000;
/** How long services may take to stop, and again to close. */
const serviceLimitMs = 3000;

interface QuitGateHost {
  /** Tells the board's page to save its work; false when no page runs. */
  askPage(): boolean;
  /** The page still has good reason to take longer. */
  mayTakeLonger(): boolean;
  tell: HookList<Record<"finish" | "stop" | "close", () => void | Promise<void>>>["call"];
  /** Nothing holds the program any more. */
  quit(): void;
}

/** The one way out of the program: first the page saves its work, then every service stops, then it ends. */
interface QuitGate {
  /** The system wants to end the program, as by Command+Q; tells whether it may do so now. */
  request(): boolean;
  /** The page has saved its work. */
  pageDone(): void;
  /** While the page waits for a person, no limit runs. */
  hold(asking: boolean): void;
  quitting(): boolean;
}

export function createQuitGate(host: QuitGateHost): QuitGate {
  let state: "running" | "stopping" | "open" = "running";
  let asking = false;
  let pageLimit: NodeJS.Timeout | undefined;
  let askingAgain: NodeJS.Timeout | undefined;

  function stopWaiting(): void {
    clearTimeout(pageLimit);
    clearInterval(askingAgain);
    pageLimit = askingAgain = undefined;
  }

  /** A service that fails keeps nobody. */
  async function settle(hook: "finish" | "stop" | "close"): Promise<void> {
    const outcomes = await Promise.allSettled(host.tell(hook));
    for (const outcome of outcomes) {
      if (outcome.status === "rejected") console.error(`[main] a service did not ${hook}`, outcome.reason);
    }
  }

  const withinLimit = (work: Promise<void>) =>
    new Promise<void>((done) => {
      const limit = setTimeout(done, serviceLimitMs);
      work
        .catch((error) => console.error("[main] a service failed at the quit", error))
        .finally(() => {
          clearTimeout(limit);
          done();
        });
    });

  async function pageDone(): Promise<void> {
    if (state !== "running") return;
    state = "stopping";
    stopWaiting();
    await Promise.allSettled([settle("finish"), withinLimit(settle("stop"))]);
    await withinLimit(settle("close"));
    state = "open";
    host.quit();
  }

  function pageLate(): void {
    if (host.mayTakeLonger()) pageLimit = setTimeout(pageLate, pageLimitMs);
    else void pageDone();
  }

  function askPage(): void {
    if (!host.askPage()) return void pageDone();
    if (asking) return;
    pageLimit ??= setTimeout(pageLate, pageLimitMs);
    askingAgain ??= setInterval(askPage, askAgainMs);
  }

  return {
    request() {
      if (state !== "running") return state === "open";
      askPage();
      return false;
    },
    pageDone: () => void pageDone(),
    hold(on) {
      asking = on;
      if (on) stopWaiting();
    },
    quitting: () => state !== "running",
  };
}
