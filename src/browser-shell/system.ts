/*
 * Builds Electron's dialog and shell on the desktop object that they are given, and a menu whose
 * calls have no effect. Both file dialogs go through choose, which looks up the page of the asking
 * window and brings back a list of paths. An empty list means that nothing was chosen, and becomes
 * canceled.
 */
import { existsSync } from "node:fs";
import type { BaseWindow, Dialog, Menu, OpenDialogOptions, SaveDialogOptions, Shell } from "electron";
import { BrowserWindow } from "./browserWindow.ts";
import type { Desktop } from "./desktop.ts";
import type { FileQuestion } from "./fileDialog.ts";
import type { Part } from "./part.ts";

/** Dialogs take the window that asks first, or leave it out. */
const optionsOf = <Options>(first: BaseWindow | Options, second: Options | undefined): Options =>
  second ?? (first as Options);

export function createDialog(desktop: Desktop, appName: string) {
  async function choose(
    kind: FileQuestion["kind"],
    first: unknown,
    { title = appName, defaultPath, filters }: OpenDialogOptions | SaveDialogOptions,
  ): Promise<string[]> {
    // Options in the first place, or a window of another class, leave the dialog without an asker.
    const asker = first instanceof BrowserWindow ? await BrowserWindow.pageOf(first) : undefined;
    return desktop.chooseFiles({ kind, title, defaultPath, filters }, asker);
  }
  return {
    async showOpenDialog(first: BaseWindow | OpenDialogOptions, second?: OpenDialogOptions) {
      const options = optionsOf(first, second);
      // A question for folders wins, even when openFile stands beside openDirectory.
      const folder = options.properties?.includes("openDirectory");
      const filePaths = await choose(folder ? "folder" : "open", first, options);
      return { canceled: filePaths.length === 0, filePaths };
    },
    async showSaveDialog(first: BaseWindow | SaveDialogOptions, second?: SaveDialogOptions) {
      // Takes the first path; with none, the default makes filePath empty and canceled true.
      const [filePath = ""] = await choose("save", first, optionsOf(first, second));
      return { canceled: !filePath, filePath };
    },
  } satisfies Part<Dialog>;
}

export const createShell = (desktop: Desktop) =>
  ({
    // Being async, it turns a throw of openAddress into a rejected promise.
    openExternal: async (address: string) => desktop.openAddress(address),
    /** Tells of a failure by its answer, and never rejects. */
    async openPath(path: string) {
      // An empty answer means success, as in Electron. Only a path that doesn't exist is told as a
      // failure; what comes of openAddress isn't looked at.
      if (!existsSync(path)) return "Failed to open path";
      desktop.openAddress(path);
      return "";
    },
  }) satisfies Part<Shell>;

/** Windows here have no menu bar, and their icon is Chromium's. */
export const menu = {
  setApplicationMenu(): void {},
  buildFromTemplate: () => ({}) as Menu,
} satisfies Partial<typeof Menu>;
