import { BrowserWindow, type BrowserWindowConstructorOptions, shell } from "electron";
import type { EventChannel } from "../shared/channelKinds.ts";
import { pageAddress } from "./appFiles.ts";
import { isBrowserShortcut } from "./browserShortcuts.ts";
import { push } from "./channels.ts";

const transparentWindows = new WeakSet<BrowserWindow>();

const isWebAddress = (address: string) => /^https?:/i.test(address);

/** Nothing may take a page's place, and foreign pages never get its bridge. */
export function keepPage({ webContents }: Pick<BrowserWindow, "webContents">): void {
  webContents.on("will-frame-navigate", (event) => event.preventDefault());
  webContents.setWindowOpenHandler(({ url }) => {
    if (isWebAddress(url)) shell.openExternal(url);
    return { action: "deny" };
  });
}

/** A window that shows one page of the program; loadPage gives it that. */
export function createPageWindow(options: BrowserWindowConstructorOptions): BrowserWindow {
  const window = new BrowserWindow({ autoHideMenuBar: true, ...options });
  if (options.transparent) transparentWindows.add(window);
  window.webContents.on("before-input-event", (event, input) => {
    if (isBrowserShortcut(input)) event.preventDefault();
  });
  keepPage(window);
  return window;
}

/** Not by loadFile, which leaves a "%" in the installation's path as it is and so names another file. */
export const loadPage = (
  window: BrowserWindow,
  page: string,
  query: Record<string, string> = {},
): Promise<void> => window.loadURL(pageAddress(page, query));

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
