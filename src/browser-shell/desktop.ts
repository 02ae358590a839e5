/*
 * Answers two wishes that need the desktop, choosing files and opening an address, in one of two
 * ways. realDesktop starts local programs for both. remoteDesktop sends messages to the parent
 * process instead, and pairs each answer about files with its question by a number.
 */
import { spawn } from "node:child_process";
import type { PageTarget } from "./chromium.ts";
import { type FileQuestion, showFileDialog } from "./fileDialog.ts";

/** The desktop around the program. */
export interface Desktop {
  /** The chosen files; none when the person cancels. */
  chooseFiles(question: FileQuestion, asker?: PageTarget): Promise<string[]>;
  openAddress(address: string): void;
}

const opener = { win32: "explorer", darwin: "open" }[process.platform as string] ?? "xdg-open";

export const realDesktop: Desktop = {
  chooseFiles: showFileDialog,
  openAddress(address) {
    // Detached and unreferenced, the opener can outlive the shell and doesn't keep it running.
    spawn(opener, [address], { detached: true, stdio: "ignore" })
      .on("error", () => console.error(`No program opens ${address}`))
      .unref();
  },
};

export type DesktopMessage =
  { desktop: "files"; id: number; question: FileQuestion } | { desktop: "address"; address: string };
export interface DesktopAnswer {
  desktop: "files";
  id: number;
  files: string[];
}

/** Without a display the process that started the shell stands in for the desktop, if it listens. */
export function remoteDesktop(): Desktop {
  const questions = new Map<number, (files: string[]) => void>();
  let lastId = 0;
  const tell = (message: DesktopMessage) => process.send?.(message);
  if (process.send) {
    process.on("message", (message: DesktopAnswer) => {
      if (message.desktop !== "files") return;
      questions.get(message.id)?.(message.files);
      questions.delete(message.id);
    });
    // The message listener would otherwise keep this process alive for as long as the channel is
    // open.
    process.channel?.unref();
  }
  return {
    async chooseFiles(question) {
      // With no parent to answer, the promise would never settle, so this counts as a cancelled
      // dialog.
      if (!process.send) return [];
      lastId += 1;
      const id = lastId;
      tell({ desktop: "files", id, question });
      return new Promise((resolve) => questions.set(id, resolve));
    },
    openAddress: (address) => tell({ desktop: "address", address }),
  };
}
