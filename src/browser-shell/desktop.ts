import { execFile, spawn } from "node:child_process";
import type { FileFilter } from "electron";

export interface FileQuestion {
  kind: "open" | "save" | "folder";
  title?: string | undefined;
  defaultPath?: string | undefined;
  filters?: FileFilter[] | undefined;
}

/** The desktop around the program. */
export interface Desktop {
  /** The chosen files; none when the person cancels. */
  chooseFiles(question: FileQuestion): Promise<string[]>;
  openAddress(address: string): void;
}

const dialogArguments = ({ kind, title, defaultPath, filters = [] }: FileQuestion): string[] => [
  "--file-selection",
  "--separator=\n",
  ...(title ? [`--title=${title}`] : []),
  ...(defaultPath ? [`--filename=${defaultPath}`] : []),
  ...(kind === "save" ? ["--save", "--confirm-overwrite"] : []),
  ...(kind === "folder" ? ["--directory"] : []),
  ...filters.map(({ name, extensions }) => {
    const patterns = extensions.map((extension) => (extension === "*" ? "*" : `*.${extension}`));
    return `--file-filter=${name} | ${patterns.join(" ")}`;
  }),
];

const opener = { win32: "explorer", darwin: "open" }[process.platform as string] ?? "xdg-open";

export const realDesktop: Desktop = {
  chooseFiles: (question) =>
    new Promise((resolve) => {
      const dialog = execFile("zenity", dialogArguments(question), (error, output) => {
        process.off("exit", close);
        if (error?.code === "ENOENT") console.error("Files can't be chosen here; install zenity");
        resolve(output.split("\n").filter(Boolean));
      });
      const close = () => dialog.kill();
      process.once("exit", close);
    }),
  openAddress(address) {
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
    process.channel?.unref();
  }
  return {
    async chooseFiles(question) {
      if (!process.send) return [];
      lastId += 1;
      const id = lastId;
      tell({ desktop: "files", id, question });
      return new Promise((resolve) => questions.set(id, resolve));
    },
    openAddress: (address) => tell({ desktop: "address", address }),
  };
}
