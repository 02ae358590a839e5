/*
 * How a service joins the host: a folder of its own with one register function, and one line in index.ts.
 *
 *   export function registerUpload(host: Host): void {
 *     answer(channels.uploadStart, start);
 *     host.add({ stop });
 *   }
 */
import type { AppConfig } from "../shared/config.ts";
import type { HookList } from "../shared/hooks.ts";
import type { BoardWindow } from "./boardWindow.ts";
import type { ConfigStore } from "./config/store.ts";
import type { Edition } from "./edition.ts";
import type { Boards } from "./hid/boards.ts";

/** What happens in the host. Any service may hear of it, and may tell of it through `host.tell`. */
export interface HostHooks {
  /** The settings were loaded or saved. */
  onConfig(config: AppConfig): void;
  /** The board's window exists; its page may still be loading. */
  onBoardOpened(): void;
  /** The board's page has crashed. The one that is loaded in its place knows nothing of what it had begun. */
  onBoardPageGone(): void;
  /** The board steps aside to the desktop, or is back. */
  onDesktop(away: boolean): void;
  /** A dialog of the system opens, or has closed. */
  onDialog(open: boolean): void;
  /** Work that a quit must not cut short however long it takes, such as writing firmware. Comes beside `stop`. */
  finish(): void | Promise<void>;
  /** The program ends, or on macOS its last window has closed. The quit waits some seconds for it at most. */
  stop(): void | Promise<void>;
  /** The program ends and all have stopped: what they shared can go. The same limit holds again. */
  close(): void | Promise<void>;
}

/** What every service finds in the host. */
export interface Host {
  edition: Edition;
  config: ConfigStore;
  boards: Boards;
  board: BoardWindow;
  /** The page has let the program go, and nothing new should begin. */
  quitting(): boolean;
  add: HookList<HostHooks>["add"];
  tell: HookList<HostHooks>["call"];
}
