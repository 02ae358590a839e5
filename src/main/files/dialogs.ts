import { type BrowserWindow, dialog, type OpenDialogOptions, type SaveDialogOptions } from "electron";
import type { FileDialogs } from "./boardFiles.ts";

type FileDialog = (...args: [...Parameters<FileDialogs["open"]>, title?: string]) => Promise<string | null>;

export interface SystemDialogs extends FileDialogs {
  save: FileDialog;
  open: FileDialog;
  folder(asker: BrowserWindow | null, defaultPath: string): Promise<string | null>;
}

/** `onDialog` lets windows step aside that would lie over a dialog. */
export function createSystemDialogs(onDialog: (open: boolean) => void): SystemDialogs {
  async function announced<Result>(show: () => Promise<Result>): Promise<Result> {
    onDialog(true);
    try {
      return await show();
    } finally {
      onDialog(false);
    }
  }

  const showOpen = (asker: BrowserWindow | null, options: OpenDialogOptions) =>
    announced(async () => {
      const { canceled, filePaths } = await (asker
        ? dialog.showOpenDialog(asker, options)
        : dialog.showOpenDialog(options));
      return canceled ? null : (filePaths[0] ?? null);
    });

  return {
    save: (asker, defaultPath, filters, title) =>
      announced(async () => {
        const options: SaveDialogOptions = {
          ...(title && { title }),
          defaultPath,
          filters,
          // Windows and macOS always ask before a file is replaced.
          properties: ["showOverwriteConfirmation"],
        };
        const { canceled, filePath } = await (asker
          ? dialog.showSaveDialog(asker, options)
          : dialog.showSaveDialog(options));
        return canceled ? null : filePath || null;
      }),
    open: (asker, defaultPath, filters, title) =>
      showOpen(asker, { ...(title && { title }), defaultPath, filters, properties: ["openFile"] }),
    folder: (asker, defaultPath) =>
      showOpen(asker, { defaultPath, properties: ["openDirectory", "createDirectory"] }),
  };
}
