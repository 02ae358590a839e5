import { BrowserWindow, type BrowserWindowConstructorOptions } from "electron";
import type { EventChannel } from "../shared/channels.ts";
import { isBrowserShortcut } from "./browserShortcuts.ts";
import { push } from "./channels.ts";

const transparentWindows = new WeakSet<BrowserWindow>();

/** A window that shows one page of the program. */
export function createPageWindow(options: BrowserWindowConstructorOptions): BrowserWindow {
  const window = new BrowserWindow({ autoHideMenuBar: true, ...options });
  if (options.transparent) transparentWindows.add(window);
  window.webContents.on("before-input-event", (event, input) => {
    if (isBrowserShortcut(input)) event.preventDefault();
  });
  return window;
}

/** All of them; the window of the chat pages holds views instead and isn't among them. */
export const pageWindows = (): BrowserWindow[] =>
  BrowserWindow.getAllWindows().filter((window) => !window.isDestroyed());

export function pushToPages<Payload extends [] | [unknown]>(
  channel: EventChannel<Payload>,
  ...payload: NoInfer<Payload>
): void {
  for (const window of pageWindows()) push(window, channel, ...payload);
}

/** The colour shows where a page hasn't painted yet. */
export function colorPageWindows(color: string): void {
  for (const window of pageWindows()) {
    if (!transparentWindows.has(window)) window.setBackgroundColor(color);
  }
}
