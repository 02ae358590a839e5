import { readFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { BrowserWindow, FileFilter } from "electron";
import type { OpenedFile, SaveTarget } from "../../shared/files.ts";
import { asText } from "../../shared/json.ts";
import { minuteStamp } from "../../shared/localTime.ts";
import { exists, soon } from "./folders.ts";
import { replaceChosenFile, replaceFile } from "./replaceFile.ts";
import { completeSavePath, isBoardFile, isPdfFile } from "./savePath.ts";
import { createStretches } from "./stretches.ts";
import { readWhenFree } from "./whenFree.ts";
import { whileMoving } from "./whileMoving.ts";

export interface FileDialogs {
  /** The chosen path; null when the dialog was cancelled. */
  save(asker: BrowserWindow | null, defaultPath: string, filters: FileFilter[]): Promise<string | null>;
  open(asker: BrowserWindow | null, defaultPath: string, filters: FileFilter[]): Promise<string | null>;
}

interface BoardFilesHost {
  dialogs: FileDialogs;
  shareDirectory(): Promise<string>;
  /** Where dialogs begin that know no better place; answers at once. */
  nearDirectory(): Promise<string>;
}

const named = (label: string, otherwise: string) => (asText(label).trim() ? label : otherwise);

/** Opens and saves boards and PDFs. A page can write only to the file that a save dialog granted, and only once. */
export function createBoardFiles(host: BoardFilesHost) {
  let grant: SaveTarget | null = null;
  /** Of the file that was chosen last. */
  let lastDirectory = "";
  const opened = createStretches();

  async function browseDirectory(currentFile: string): Promise<string> {
    for (const known of [lastDirectory, currentFile && dirname(currentFile)]) {
      if (known && (await soon(exists(known)))) return known;
    }
    return host.nearDirectory();
  }

  const boardFilter = (label: string): FileFilter => ({
    name: named(label, "Quillet"),
    extensions: ["quillet"],
  });
  const pdfFilter = (label: string): FileFilter => ({ name: label.trim(), extensions: ["pdf"] });

  async function pickTarget(
    asker: BrowserWindow | null,
    proposed: string,
    filters: FileFilter[],
  ): Promise<SaveTarget | null> {
    const chosen = await host.dialogs.save(asker, proposed, filters);
    if (!chosen) return null;
    const target = completeSavePath(chosen);
    // The dialog asked about replacing the name as it was typed, so a completed one goes through it again.
    const replaces =
      target.path !== chosen && (await whileMoving(dirname(chosen), () => exists(target.path)));
    return replaces ? pickTarget(asker, target.path, filters) : target;
  }

  return {
    async pickSave(
      asker: BrowserWindow | null,
      currentFile: string,
      boardLabel: string,
      pdfLabel: string,
    ): Promise<SaveTarget | null> {
      const name = isBoardFile(currentFile) ? basename(currentFile) : `${minuteStamp()}.quillet`;
      const filters = [boardFilter(boardLabel)];
      if (named(pdfLabel, "")) filters.push(pdfFilter(pdfLabel));
      grant = await pickTarget(asker, join(await browseDirectory(currentFile), name), filters);
      if (grant) lastDirectory = dirname(grant.path);
      return grant;
    },

    async writeSave(path: string, data: string | Uint8Array | Iterable<Uint8Array>): Promise<void> {
      if (!grant || path !== grant.path) throw new Error("path");
      const { format } = grant;
      grant = null;
      const isPdf = data instanceof Uint8Array;
      const fits = format === "pdf" ? isPdf && data.length > 0 : !isPdf && Symbol.iterator in Object(data);
      if (!fits) throw new Error("empty");
      // Its drive may hang, and this one not.
      await soon(opened.close());
      await replaceChosenFile(path, data);
    },

    cancelSave(): void {
      grant = null;
    },

    async openBoard(
      asker: BrowserWindow | null,
      currentFile: string,
      allLabel: string,
      boardLabel: string,
      pdfLabel: string,
    ): Promise<OpenedFile | null> {
      const filters = [boardFilter(boardLabel)];
      if (named(pdfLabel, "")) {
        filters.unshift({ name: named(allLabel, "All"), extensions: ["quillet", "pdf"] });
        filters.push(pdfFilter(pdfLabel));
      }
      const path = await host.dialogs.open(asker, await browseDirectory(currentFile), filters);
      if (!path) return null;
      lastDirectory = dirname(path);
      if (isPdfFile(path)) return { path, kind: "pdf", data: await readWhenFree(() => readFile(path)) };
      await opened.open(path);
      return { path, kind: "board" };
    },
    openedNext: opened.next,

    /** Earlier PDFs of the same minute are replaced. */
    async saveMeetingPdf(bytes: Uint8Array | ArrayBuffer): Promise<string> {
      const pdf = bytes instanceof ArrayBuffer ? new Uint8Array(bytes) : bytes;
      if (!(pdf instanceof Uint8Array) || pdf.length === 0) throw new Error("empty");
      const path = join(await host.shareDirectory(), `${minuteStamp()}.pdf`);
      await replaceFile(path, pdf);
      return path;
    },
  };
}
