/*
 * Routes what pages say to the program's own listeners and handlers. A "send" message is emitted
 * as an event under its channel's name and gets no reply. An "invoke" message runs the one handler
 * registered for its channel, and the result or error goes back through the answer callback with
 * the request's id, so that the page can match it.
 */
import { EventEmitter } from "node:events";
import type { IpcMain, IpcMainEvent, IpcMainInvokeEvent, WebContents } from "electron";
import type { ToHost, ToPage } from "./messages.ts";
import type { Part } from "./part.ts";

type Handler = (event: IpcMainInvokeEvent, ...args: unknown[]) => unknown;

class MessageHost extends EventEmitter implements Part<IpcMain> {
  #handlers = new Map<string, Handler>();

  handle(channel: string, handler: Handler): void {
    if (this.#handlers.has(channel)) {
      throw new Error(`Attempted to register a second handler for '${channel}'`);
    }
    this.#handlers.set(channel, handler);
  }

  removeHandler(channel: string): void {
    this.#handlers.delete(channel);
  }

  /**
   * Being async, it turns a missing handler, or one that throws at once, into a rejection, so the
   * caller's single catch covers every failure.
   */
  async request(channel: string, event: IpcMainInvokeEvent, args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    return handler(event, ...args);
  }
}

const host = new MessageHost();
export const ipcMain: Part<IpcMain> = host;

/** Hands a page's message to the program; requests are answered through the page's own link. */
export function receiveFromPage(
  sender: WebContents,
  message: ToHost,
  answer: (message: ToPage) => void,
): void {
  // Preload scripts run only in the main frame.
  const event = { sender, senderFrame: sender.mainFrame };
  if (message[0] === "send") {
    const [, channel, args] = message;
    host.emit(channel, event as IpcMainEvent, ...args);
    return;
  }
  const [, id, channel, args] = message;
  host
    .request(channel, event as IpcMainInvokeEvent, args)
    .then((result) => answer(["result", id, result]))
    .catch((error) => {
      console.error(`Error occurred in handler for '${channel}':`, error);
      // An error crosses as text only: a handler for "save" that throws Error("full") gives "Error
      // invoking remote method 'save': Error: full".
      answer(["error", id, `Error invoking remote method '${channel}': ${error}`]);
    });
}
