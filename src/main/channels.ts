import {
  BrowserWindow,
  type IpcMainEvent,
  type IpcMainInvokeEvent,
  ipcMain,
  type WebContents,
} from "electron";
import type { EventChannel, MessageChannel, RequestChannel } from "../shared/channelKinds.ts";
import { isOwnPage } from "./appFiles.ts";

type Answer<Result> = Result | Promise<Result>;

/** Foreign pages have no bridge; one that breaks out of its process must not reach the host either. */
const isHeard = ({ senderFrame }: IpcMainEvent | IpcMainInvokeEvent) =>
  senderFrame !== null && senderFrame.parent === null && isOwnPage(senderFrame.url);

/** Answers a page's request; a later answer to the same channel replaces this one. */
export function answer<Args extends unknown[], Result>(
  channel: RequestChannel<Args, Result>,
  handler: NoInfer<(...args: Args) => Answer<Result>>,
): void {
  answerWindow(channel, (_window, ...args) => handler(...args));
}

/** Like answer, for handlers that need the window whose page asks; null when it is gone. */
export function answerWindow<Args extends unknown[], Result>(
  channel: RequestChannel<Args, Result>,
  handler: NoInfer<(window: BrowserWindow | null, ...args: Args) => Answer<Result>>,
): void {
  answerPage(channel, (sender, ...args) => handler(BrowserWindow.fromWebContents(sender), ...args));
}

/** Like answer, for handlers that don't answer every page alike. */
export function answerPage<Args extends unknown[], Result>(
  channel: RequestChannel<Args, Result>,
  handler: NoInfer<(sender: WebContents, ...args: Args) => Answer<Result>>,
): void {
  ipcMain.removeHandler(channel.name);
  ipcMain.handle(channel.name, (event, ...args) => {
    if (!isHeard(event)) throw new Error("foreign page");
    return handler(event.sender, ...(args as Args));
  });
}

/** Hears what pages tell. */
export function listen<Args extends unknown[]>(
  channel: MessageChannel<Args>,
  handler: NoInfer<(...args: Args) => void>,
): void {
  ipcMain.on(channel.name, (event, ...args) => {
    if (isHeard(event)) handler(...(args as Args));
  });
}

export function push<Payload extends [] | [unknown]>(
  { webContents }: { webContents: WebContents },
  channel: EventChannel<Payload>,
  ...payload: NoInfer<Payload>
): void {
  webContents.send(channel.name, ...payload);
}
