// Runs the whole program, as built, with its real pages in headless Chromium. A test chooses only what the
// machine around the program decides: folders, display, dialogs, libraries, arguments.
//
//   const program = await startProgram({ edition: "meeting" });
//   const board = await program.board();            // Playwright's page, once the board covers its display
//   program.choose("/tmp/lesson.quillet");          // what the person picks in the next file dialog
//   await program.minimize(board);                  // as from the taskbar; also restore(board) and close(board)
//   const again = await (await program.quit()).startAgain();   // the same person's folders
//
// A program started inside a test ends with it; one started in beforeAll needs `program.stop()` in afterAll.

import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import {
  cpSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { type Browser, type CDPSession, chromium, type Page } from "playwright-core";
import { build as bundle } from "vite";
import { onTestFinished } from "vitest";
import { build, root } from "../../scripts/build.mjs";
import type { DesktopAnswer, DesktopMessage, FileQuestion } from "../../src/browser-shell/desktop.ts";
import { chromiumPath } from "./browser.ts";
import type { ControlAnswer, ControlCall } from "./controls.ts";

export interface ProgramOptions {
  edition?: "classroom" | "meeting";
  display?: { width: number; height: number; scale?: number };
  /** The classroom page shows some features only by this. */
  userAgent?: string;
  args?: string[];
  env?: Record<string, string>;
  /** Libraries of the host that a TypeScript module of the test replaces, as { "node-hid": "/…/hid.ts" }. */
  libraries?: Record<string, string>;
  /** Fills the person's folders before the program starts. */
  prepare?(folders: Folders): void | Promise<void>;
  /** Shows the splash for its real 3 s instead of a tenth of it. */
  fullSplash?: boolean;
}

export interface Folders {
  home: string;
  userData: string;
  desktop: string;
  documents: string;
}

type Calls<Controls> = {
  [Name in keyof Controls]: Controls[Name] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Promise<Awaited<Result>>
    : never;
};

/** Lays the program out as an installer would, so that later builds don't touch it. */
async function install(
  folder: string,
  { edition = "classroom", libraries = {} }: ProgramOptions,
): Promise<void> {
  mkdirSync(folder, { recursive: true });
  await build(() => cpSync(join(root, "out"), join(folder, "out"), { recursive: true }));
  const description = JSON.parse(readFileSync(join(root, "editions", edition, "package.json"), "utf8"));
  writeFileSync(join(folder, "package.json"), JSON.stringify({ ...description, main: "out/main/index.js" }));
  symlinkSync(join(root, "resources"), join(folder, "resources"));
  mkdirSync(join(folder, "node_modules"));
  for (const name of readdirSync(join(root, "node_modules"))) {
    if (!(name in libraries))
      symlinkSync(join(root, "node_modules", name), join(folder, "node_modules", name));
  }
  for (const [name, entry] of Object.entries(libraries)) {
    await bundle({
      configFile: false,
      logLevel: "error",
      build: {
        ssr: entry,
        outDir: join(folder, "node_modules", name),
        emptyOutDir: true,
        rollupOptions: { output: { format: "esm", entryFileNames: "index.mjs" } },
      },
    });
    writeFileSync(
      join(folder, "node_modules", name, "package.json"),
      JSON.stringify({ name, main: "index.mjs" }),
    );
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

function launch(options: ProgramOptions, { home, userData }: Folders): ChildProcess {
  const { display = { width: 1920, height: 1080 }, userAgent, args = [], env = {}, fullSplash } = options;
  const scale = display.scale ? ` devicePixelRatio=${display.scale}` : "";
  return fork(
    join(home, "app/out/browser-shell/main.js"),
    [
      join(home, "app"),
      "--headless",
      "--remote-debugging-port=0",
      `--screen-info={${display.width}x${display.height}${scale}}`,
      `--user-data-dir=${userData}`,
      ...(userAgent ? [`--user-agent=${userAgent}`] : []),
      ...args,
    ],
    {
      execArgv: ["--require", join(import.meta.dirname, "hostSide.cjs")],
      serialization: "advanced",
      silent: true,
      env: {
        ...process.env,
        HOME: home,
        USERPROFILE: home,
        XDG_CONFIG_HOME: join(home, ".config"),
        CHROMIUM_PATH: chromiumPath(),
        TEST_HURRY: fullSplash ? "no" : "yes",
        ...env,
      },
    },
  );
}

/** Tries again and again until there is a result. */
async function until<Result>(what: string, look: () => Promise<Result | undefined>): Promise<Result> {
  const limit = performance.now() + 20_000;
  while (performance.now() < limit) {
    const result = await look();
    if (result !== undefined) return result;
    await wait(20);
  }
  throw new Error(`Waited in vain for ${what}`);
}

async function connect(userData: string): Promise<Browser> {
  const port = await until("Chromium", async () => {
    try {
      return readFileSync(join(userData, "Chromium/DevToolsActivePort"), "utf8").split("\n")[0] || undefined;
    } catch {
      return undefined;
    }
  });
  return chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true });
}

/** Chromium's last processes may still write for a moment. */
async function removeFolder(folder: string): Promise<void> {
  await until(`${folder} to go`, async () => {
    try {
      rmSync(folder, { recursive: true, force: true });
      return true;
    } catch {
      return undefined;
    }
  });
}

export async function startProgram(options: ProgramOptions = {}) {
  const folders = makeFolders(options.edition ?? "classroom");
  await install(join(folders.home, "app"), options);
  await options.prepare?.(folders);
  return run(options, folders);
}

export type Program = Awaited<ReturnType<typeof run>>;

async function run(options: ProgramOptions, folders: Folders) {
  rmSync(join(folders.userData, "Chromium/DevToolsActivePort"), { force: true });
  const host = launch(options, folders);
  const exited = once(host, "exit").then(([code]) => code as number | null);
  let output = "";
  for (const stream of [host.stdout, host.stderr]) stream?.on("data", (data) => (output += data));

  const questions: FileQuestion[] = [];
  const opened: string[] = [];
  const choices: string[][] = [];
  const asked: number[] = [];
  function answerDialogs(): void {
    while (asked.length > 0 && choices.length > 0) {
      const answer: DesktopAnswer = {
        desktop: "files",
        id: asked.shift() ?? 0,
        files: choices.shift() ?? [],
      };
      host.send(answer);
    }
  }

  const calls = new Map<number, (answer: ControlAnswer) => void>();
  host.on("message", (message: DesktopMessage | ControlAnswer) => {
    if ("answered" in message) {
      calls.get(message.answered)?.(message);
      calls.delete(message.answered);
    } else if (message.desktop === "address") {
      opened.push(message.address);
    } else {
      questions.push(message.question);
      asked.push(message.id);
      answerDialogs();
    }
  });

  const failed = exited.then((code) => {
    throw new Error(`The program ended with ${code}:\n${output}`);
  });
  failed.catch(() => {});
  const browser = await Promise.race([connect(folders.userData), failed]);
  const [context] = browser.contexts();
  if (!context) throw new Error("Chromium has no pages");
  const { processInfo } = await (await browser.newBrowserCDPSession()).send("SystemInfo.getProcessInfo");
  // Otherwise Playwright would let a window close before the program is asked.
  context.on("dialog", () => {});

  const sessions = new Map<Page, Promise<CDPSession>>();
  async function windowOf(page: Page) {
    const session = sessions.get(page) ?? context!.newCDPSession(page);
    sessions.set(page, session);
    const protocol = await session;
    return { protocol, ...(await protocol.send("Browser.getWindowForTarget")) };
  }
  const state = async (page: Page) => (await windowOf(page)).bounds.windowState ?? "normal";
  async function setState(page: Page, windowState: "normal" | "minimized"): Promise<void> {
    const { protocol, windowId } = await windowOf(page);
    const set = (state: typeof windowState) =>
      protocol.send("Browser.setWindowBounds", { windowId, bounds: { windowState: state } });
    // Chromium minimises a full-screen window only by way of its normal state.
    await Promise.all(windowState === "minimized" ? [set("normal"), set("minimized")] : [set("normal")]);
  }

  const find = (file: RegExp) =>
    Promise.race([
      until(`a page like ${file}`, async () => context.pages().find((page) => file.test(page.url()))),
      failed,
    ]);

  const program = {
    folders,
    browser,
    /** The host's process, for what has no function here. */
    host,
    /** Settles with the exit code. */
    exited,
    /** What the host has written to its console. */
    output: () => output,
    /** File dialogs the program has opened, oldest first. */
    questions,
    /** Addresses that the program has handed to the system's browser. */
    opened,

    splash: () => find(/-splash\.html/),
    /** The board's page, once it covers its display. */
    async board(): Promise<Page> {
      const page = await find(/\/(classroom|meeting)\.html/);
      await until("the board to show", async () => (await state(page)) === "fullscreen" || undefined);
      host.send({ clock: "steady" });
      return page;
    },

    /** What the person picks in the next file dialog; nothing cancels it. Until then it stays open. */
    choose(...files: string[]): void {
      choices.push(files);
      answerDialogs();
    },

    state,
    minimize: (page: Page) => setState(page, "minimized"),
    restore: (page: Page) => setState(page, "normal"),
    /** Asks the window to close, as its taskbar entry does; the program may refuse. */
    close: (page: Page) => page.close({ runBeforeUnload: true }),

    /** Functions that a module among `libraries` offers with serveControls. */
    controls: <Controls extends object>() =>
      new Proxy({} as Calls<Controls>, {
        get:
          (_target, control: string) =>
          async (...args: unknown[]) => {
            const call: ControlCall = { control, id: calls.size + performance.now(), args };
            const answer = await new Promise<ControlAnswer>((resolve) => {
              calls.set(call.id, resolve);
              host.send(call);
            });
            if (answer.error) throw new Error(answer.error);
            return answer.result;
          },
      }),

    /** Starts the program a second time while it runs; settles with the second one's exit code. */
    async startSecond(args: string[] = []): Promise<number | null> {
      const second = launch({ ...options, args }, folders);
      const [code] = await once(second, "exit");
      return code;
    },
    /** Ends the program as the system does when the person logs out. */
    async quit() {
      host.kill("SIGTERM");
      await exited;
      return program;
    },
    /** Starts the program again for the same person, after it has ended. */
    startAgain: (changed: ProgramOptions = {}) => run({ ...options, ...changed }, folders),
    /** Ends the program at once and removes the person's folders. */
    async stop(): Promise<void> {
      if (host.exitCode === null && host.signalCode === null) {
        host.kill("SIGKILL");
        for (const { type, id } of processInfo) if (type === "browser") process.kill(id, "SIGKILL");
      }
      await exited;
      await browser.close();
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
