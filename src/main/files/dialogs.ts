import { type BrowserWindow, dialog, type OpenDialogOptions, type SaveDialogOptions } from "electron";
import { resumeAiAfterDialog, suspendAiForDialog } from "../laterServices.ts";
import type { FileDialogs } from "./boardFiles.ts";

/** The AI window would lie over a dialog. */
async function withoutAi<Result>(show: () => Promise<Result>): Promise<Result> {
  suspendAiForDialog();
  try {
    return await show();
  } finally {
    resumeAiAfterDialog();
  }
}

const showOpen = (asker: BrowserWindow | null, options: OpenDialogOptions) =>
  withoutAi(async () => {
    const { canceled, filePaths } = await (asker
      ? dialog.showOpenDialog(asker, options)
      : dialog.showOpenDialog(options));
    return canceled ? null : (filePaths[0] ?? null);
  });

export const fileDialogs: FileDialogs = {
  save: (asker, defaultPath, filters) =>
    withoutAi(async () => {
      const options: SaveDialogOptions = {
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
  open: (asker, defaultPath, filters) => showOpen(asker, { defaultPath, filters, properties: ["openFile"] }),
};

export const pickFolder = (asker: BrowserWindow | null, defaultPath: string): Promise<string | null> =>
  showOpen(asker, { defaultPath, properties: ["openDirectory", "createDirectory"] });
