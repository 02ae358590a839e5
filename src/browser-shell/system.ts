import { existsSync } from "node:fs";
import type {
  BaseWindow,
  Clipboard,
  Dialog,
  Menu,
  NativeImage,
  OpenDialogOptions,
  SaveDialogOptions,
  Shell,
} from "electron";
import { BrowserWindow } from "./browserWindow.ts";
import type { Desktop, FileQuestion } from "./desktop.ts";
import type { Part } from "./part.ts";

/** Dialogs take the window that asks first, or leave it out. */
const optionsOf = <Options>(first: BaseWindow | Options, second: Options | undefined): Options =>
  second ?? (first as Options);

const question = (
  kind: FileQuestion["kind"],
  { title, defaultPath, filters }: OpenDialogOptions | SaveDialogOptions,
): FileQuestion => ({ kind, title, defaultPath, filters });

export const createDialog = (desktop: Desktop) =>
  ({
    async showOpenDialog(first: BaseWindow | OpenDialogOptions, second?: OpenDialogOptions) {
      const options = optionsOf(first, second);
      const folder = options.properties?.includes("openDirectory");
      const filePaths = await desktop.chooseFiles(question(folder ? "folder" : "open", options));
      return { canceled: filePaths.length === 0, filePaths };
    },
    async showSaveDialog(first: BaseWindow | SaveDialogOptions, second?: SaveDialogOptions) {
      const [filePath = ""] = await desktop.chooseFiles(question("save", optionsOf(first, second)));
      return { canceled: !filePath, filePath };
    },
  }) satisfies Part<Dialog>;

export const createShell = (desktop: Desktop) =>
  ({
    openExternal: async (address: string) => desktop.openAddress(address),
  }) satisfies Part<Shell>;

/** Windows here have no menu bar, and their icon is Chromium's. */
export const menu = {
  setApplicationMenu(): void {},
  buildFromTemplate: () => ({}) as Menu,
} satisfies Partial<typeof Menu>;

export const nativeImage = {
  createFromPath: (file: string) => ({ isEmpty: () => !existsSync(file) }) as NativeImage,
};

/** Chromium's clipboard is the desktop's; only pages reach it. */
export const clipboard = {
  async writeText(text: string): Promise<void> {
    const [window] = BrowserWindow.getAllWindows();
    // The host needs no permission, so it goes past a refusal that the page got.
    const code = `Clipboard.prototype.writeText.call(navigator.clipboard, ${JSON.stringify(text)})`;
    await window?.webContents.executeJavaScript(code, true);
  },
} satisfies Part<Clipboard>;
