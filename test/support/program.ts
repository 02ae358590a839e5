// Runs the whole program, as built, with its real pages in headless Chromium. A test chooses only what the
// machine around the program decides: folders, display, dialogs, libraries, arguments.
//
//   const program = await startProgram({ edition: "meeting" });
//   const board = await program.board();           // Playwright's page, once the board covers its display
//   program.choose("/tmp/lesson.quillet");         // what the person picks in the next file dialog
//   await program.minimize(board);                 // as from the taskbar; also restore(board) and close(board)
//   await program.quit();                          // and `await program.startAgain()` for the same person
//
// A program started inside a test ends with it; one started in beforeAll needs `program.stop()` in afterAll.

import { once } from "node:events";
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { build as bundle } from "vite";
import { onTestFinished } from "vitest";
import { build } from "../../scripts/build.mjs";
import { root } from "../../scripts/setup.mjs";
import { forkShell, removeFolder, type ShellOptions, startShell, until } from "./shell.ts";

export interface ProgramOptions {
  edition?: "classroom" | "meeting";
  /** In pixels, of which a page sees as many less as the scale says. */
  display?: { width: number; height: number; scale?: number };
  /** Runs on this X display instead of unseen; see screen.ts. */
  screen?: string;
  /** The classroom page shows some features only by this. */
  userAgent?: string;
  /** Only then is the AI window warmed, which takes a second Chromium. No name but *.localhost is found either way. */
  online?: boolean;
  args?: string[];
  env?: Record<string, string>;
  /** Libraries of the host that a TypeScript module of the test replaces, as { "node-hid": "/…/hid.ts" }. */
  libraries?: Record<string, string>;
  /** Fills the person's folders before the program starts. */
  prepare?(folders: Folders): void | Promise<void>;
  /** Shows the splash for its real 3 s instead of a tenth of it. */
  fullSplash?: boolean;
  /** Lengths in ms of the host's timers that are held from the start; see `timers` in shell.ts. */
  heldTimers?: number[];
}

export interface Folders {
  home: string;
  userData: string;
  desktop: string;
  documents: string;
}

/** An address must escape what this name holds. */
const programFolder = (home: string) => join(home, "app 100%");

/** Puts a module of the test in the place of a library. */
async function replaceLibrary(folder: string, name: string, entry: string): Promise<void> {
  await bundle({
    configFile: false,
    logLevel: "error",
    build: {
      ssr: entry,
      outDir: folder,
      emptyOutDir: true,
      rollupOptions: { output: { format: "esm", entryFileNames: "index.mjs" } },
    },
  });
  writeFileSync(join(folder, "package.json"), JSON.stringify({ name, main: "index.mjs" }));
}

/** Lays the program out as an installer would, so that later builds don't touch it. */
async function install(
  folder: string,
  { edition = "classroom", libraries = {} }: ProgramOptions,
): Promise<void> {
  mkdirSync(join(folder, "node_modules"), { recursive: true });
  await build(() => cpSync(join(root, "out"), join(folder, "out"), { recursive: true }));
  const description = JSON.parse(readFileSync(join(root, "editions", edition, "package.json"), "utf8"));
  writeFileSync(join(folder, "package.json"), JSON.stringify({ ...description, main: "out/main/index.js" }));
  // Windows lets an ordinary user make no other kind of link.
  const link = (...path: string[]) => symlinkSync(join(root, ...path), join(folder, ...path), "junction");
  link("resources");
  for (const name of readdirSync(join(root, "node_modules"))) {
    if (!name.startsWith(".") && !(name in libraries)) link("node_modules", name);
  }
  for (const [name, entry] of Object.entries(libraries)) {
    await replaceLibrary(join(folder, "node_modules", name), name, entry);
  }
}

function makeFolders(edition: string): Folders {
  const home = mkdtempSync(join(tmpdir(), "quillet-"));
  const folders = {
    home,
    userData: join(home, ".config", edition === "meeting" ? "Orvanta" : "Quillet"),
    desktop: join(home, "Desktop"),
    documents: join(home, "Documents"),
  };
  for (const folder of Object.values(folders)) mkdirSync(folder, { recursive: true });
  return folders;
}

function shellOptions(options: ProgramOptions, { home, userData }: Folders): ShellOptions {
  const { display = { width: 1920, height: 1080 }, userAgent, args = [], env = {}, fullSplash } = options;
  const scale = display.scale ? ` devicePixelRatio=${display.scale}` : "";
  return {
    shell: join(programFolder(home), "out/browser-shell/main.js"),
    app: programFolder(home),
    userData,
    screen: options.screen,
    args: [
      `--screen-info={${display.width}x${display.height}${scale}}`,
      ...(userAgent ? [`--user-agent=${userAgent}`] : []),
      ...(options.online ? [] : ["--offline"]),
      ...args,
    ],
    env: {
      HOME: home,
      USERPROFILE: home,
      TMPDIR: home,
      XDG_CONFIG_HOME: join(home, ".config"),
      TEST_HURRY: fullSplash ? "no" : "yes",
      TEST_HELD_TIMERS: JSON.stringify(options.heldTimers ?? []),
      ...env,
    },
  };
}

export async function startProgram(options: ProgramOptions = {}) {
  const folders = makeFolders(options.edition ?? "classroom");
  await install(programFolder(folders.home), options);
  await options.prepare?.(folders);
  return run(options, folders);
}

export type Program = Awaited<ReturnType<typeof run>>;

async function run(options: ProgramOptions, folders: Folders) {
  const shell = await startShell(shellOptions(options, folders));
  const program = {
    ...shell,
    folders,

    splash: () => shell.page(/-splash\.html/),
    /** The board's page, once it covers its display and takes input. */
    async board(): Promise<Page> {
      const page = await shell.page(/\/(classroom|meeting)\.html/);
      await until("the board to show", async () => (await shell.state(page)) === "fullscreen" || undefined);
      shell.host.send({ clock: "steady" });
      await page.waitForLoadState();
      // The page builds itself as soon as it has its settings; who asks after it is answered after it.
      await page.evaluate(() => window.api?.loadConfig());
      return page;
    },

    /** Starts the program a second time while it runs; settles with the second one's exit code. */
    async startSecond(args: string[] = []): Promise<number | null> {
      const [code] = await once(forkShell(shellOptions({ ...options, args }, folders)), "exit");
      return code;
    },
    /** Starts the program again for the same person, after it has ended. */
    startAgain: (changed: ProgramOptions = {}) => run({ ...options, ...changed }, folders),
    /** Ends the program at once and removes the person's folders. */
    async stop(): Promise<void> {
      await shell.kill();
      await removeFolder(folders.home);
    },
  };
  try {
    onTestFinished(program.stop);
  } catch {
    // Started outside a test, which then stops it.
  }
  return program;
}
