import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { extname, join, parse } from "node:path";
import type { FileFilter } from "electron";
import type { PageTarget } from "./chromium.ts";
import { keepAbove } from "./x11.ts";

export interface FileQuestion {
  kind: "open" | "save" | "folder";
  title?: string | undefined;
  defaultPath?: string | undefined;
  filters?: FileFilter[] | undefined;
}

/** Shows a dialog; answers its lines, none when the person cancels. */
type Ask = (args: string[]) => Promise<string[]>;

/** Without the last slash zenity shows a folder from outside. */
const startAt = (path: string) => (existsSync(join(path, "/")) ? join(path, "/") : path);

const fileArguments = ({ kind, defaultPath, filters = [] }: FileQuestion): string[] => [
  "--file-selection",
  "--separator=\n",
  ...(defaultPath ? [`--filename=${startAt(defaultPath)}`] : []),
  ...(kind === "save" ? ["--save", "--confirm-overwrite"] : []),
  ...(kind === "folder" ? ["--directory"] : []),
  ...filters.map(({ name, extensions }) => {
    const patterns = extensions.map((extension) => (extension === "*" ? "*" : `*.${extension}`));
    return `--file-filter=${name} | ${patterns.join(" ")}`;
  }),
];

const typeArguments = (filters: FileFilter[], path = ""): string[] => [
  ...["--question", "--switch", "--no-markup", "--icon-name=document-save", `--text=${parse(path).name}`],
  ...filters.map(({ name }) => `--extra-button=${name}`),
];

/** Zenity doesn't tell which type of file was chosen in its dialog, so that is asked first. */
async function saveAsType(ask: Ask, question: FileQuestion, filters: FileFilter[]): Promise<string[]> {
  const [name] = await ask(typeArguments(filters, question.defaultPath));
  const filter = filters.find((each) => each.name === name);
  if (!filter) return [];
  const endings = filters.flatMap(({ extensions }) => extensions.map((each) => `.${each}`));
  const typed = (path: string) => {
    const ending = extname(path);
    const stem = endings.includes(ending.toLowerCase()) ? path.slice(0, -ending.length) : path;
    return `${stem}.${filter.extensions[0]}`;
  };
  let defaultPath = question.defaultPath && typed(question.defaultPath);
  for (;;) {
    const [chosen] = await ask(fileArguments({ ...question, defaultPath, filters: [filter] }));
    if (!chosen) return [];
    if (endings.includes(extname(chosen).toLowerCase())) return [chosen];
    defaultPath = typed(chosen);
    // The dialog has asked about replacing the name only as it was typed.
    if (!existsSync(defaultPath)) return [defaultPath];
  }
}

function zenityEnvironment(): NodeJS.ProcessEnv {
  const { DISPLAY, LC_ALL, LC_CTYPE, LANG } = process.env;
  return {
    ...process.env,
    // Only a window of the same server can be kept above ours.
    ...(DISPLAY ? { GDK_BACKEND: "x11" } : {}),
    // Chinese arguments would end it at once.
    ...(/utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || "") ? {} : { LC_ALL: "C.UTF-8" }),
  };
}

function runZenity(args: string[], ownerName: string | undefined): Promise<string[]> {
  return new Promise((resolve) => {
    const dialog = execFile("zenity", args, { env: zenityEnvironment() }, (error, output) => {
      process.off("exit", close);
      if (error?.code === "ENOENT") console.error("Files can't be chosen here; install zenity");
      resolve(output.split("\n").filter(Boolean));
    });
    const close = () => dialog.kill();
    process.once("exit", close);
    const isRunning = () => dialog.exitCode === null && dialog.signalCode === null;
    if (dialog.pid && ownerName) keepAbove(dialog.pid, ownerName, isRunning);
  });
}

/** As in Electron, the window that asks lies below the dialog and takes no input meanwhile. */
export async function showFileDialog(question: FileQuestion, asker?: PageTarget): Promise<string[]> {
  const { kind, title, filters = [] } = question;
  const ask: Ask = (args) => runZenity([`--title=${title ?? ""}`, ...args], asker?.windowName);
  const ignoreInput = (ignore: boolean) =>
    asker?.session.send("Input.setIgnoreInputEvents", { ignore }).catch(() => {});
  await ignoreInput(true);
  try {
    return await (kind === "save" && filters.length > 1
      ? saveAsType(ask, question, filters)
      : ask(fileArguments(question)));
  } finally {
    await ignoreInput(false);
    // The page has missed that its window got the keys back.
    await asker?.session.send("Page.bringToFront").catch(() => {});
  }
}
