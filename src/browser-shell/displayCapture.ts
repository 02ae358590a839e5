import type { Session, WebContents } from "electron";
import { engine } from "./engine.ts";
import { type CaptureAnswer, captureAddress } from "./messages.ts";
import { hideCaptureNotice } from "./x11.ts";

type CaptureHandler = Parameters<Session["setDisplayMediaRequestHandler"]>[0];

/** By session. As in Electron, a page can't capture a display unless the program has set one. */
export const captureHandlers = new WeakMap<Session, CaptureHandler>();

/** Asks the program about a page's wish, which comes as an address below captureAddress. */
export function judgeCapture(contents: WebContents, address: string): Promise<CaptureAnswer> {
  const handler = captureHandlers.get(contents.session);
  if (!handler) return Promise.resolve("NotSupportedError");
  const wish = new URLSearchParams(address.slice(captureAddress.length));
  const request = {
    frame: contents.mainFrame,
    securityOrigin: "file:///",
    videoRequested: true,
    audioRequested: wish.has("audio"),
    userGesture: wish.has("gesture"),
  };
  // Without a display there is no screen to capture; the page covers it anyway.
  const granted = engine().chromium.headless ? "page" : "screen";
  return new Promise((resolve) =>
    handler(request, (streams) => {
      resolve(streams?.video ? granted : "AbortError");
      if (streams?.video) void hideCaptureNotice();
    }),
  );
}
