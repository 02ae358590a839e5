import { createEvent } from "./events.ts";
import type { ProtocolSession } from "./protocol.ts";

/** Chromium's codes for a load that another took the place of, and for any other failure. */
const errorCodes = { aborted: -3, failed: -2 };

/** Whether a page is loading, with Electron's events of that. `asked` tells of a load that the program waits for. */
export function createPageLoading(emit: (name: string, ...args: unknown[]) => void, asked: () => boolean) {
  let frameLoads = false;
  let awaitsResponse = false;
  let told = false;
  let waiting: (() => void)[] = [];
  const isLoading = () => frameLoads || asked();

  function update(): void {
    if (told === isLoading()) return;
    told = !told;
    emit(told ? "did-start-loading" : "did-stop-loading");
    if (told) return;
    for (const goOn of waiting) goOn();
    waiting = [];
  }

  function failed(description: string, url: string): void {
    awaitsResponse = false;
    const code = description.includes("ERR_ABORTED") ? errorCodes.aborted : errorCodes.failed;
    emit("did-fail-load", createEvent({}), code, description, url, true);
  }

  return {
    isLoading,
    /** True until the document that was asked for takes the place of the one that is there. */
    isWaitingForResponse: () => awaitsResponse,
    /** The program has asked for a load, of which Chromium tells later. */
    begin(): void {
      awaitsResponse = true;
      update();
    },
    update,
    failed,
    stopped: () => (isLoading() ? new Promise<void>((resolve) => waiting.push(resolve)) : undefined),

    listen(session: ProtocolSession, mainFrame: string): void {
      const note = (loads: boolean) => (event: { frameId: string }) => {
        if (event.frameId !== mainFrame) return;
        frameLoads = loads;
        if (!loads && !asked()) awaitsResponse = false;
        update();
      };
      session.on("Page.frameStartedNavigating", ({ frameId, navigationType }) => {
        if (frameId === mainFrame && !navigationType.startsWith("sameDocument")) awaitsResponse = true;
      });
      session.on("Page.frameStartedLoading", note(true));
      session.on("Page.frameStoppedLoading", note(false));
      session.on("Page.frameNavigated", ({ frame }) => {
        if (frame.id !== mainFrame) return;
        awaitsResponse = false;
        if (frame.unreachableUrl) failed("ERR_FAILED", frame.unreachableUrl);
        else emit("did-navigate", createEvent({}), frame.url);
      });
    },
  };
}
