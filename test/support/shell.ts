// Runs an application in the browser shell, and plays the desktop around it: windows, dialogs, the system's browser.

import { fork } from "node:child_process";
import { once } from "node:events";
import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { type CDPSession, chromium, type Page } from "playwright-core";
import type { DesktopAnswer, DesktopMessage } from "../../src/browser-shell/desktop.ts";
import type { FileQuestion } from "../../src/browser-shell/fileDialog.ts";
import { chromiumPath, loopbackOnly } from "./browser.ts";
import type { ControlAnswer, ControlCall } from "./controls.ts";

export interface ShellOptions {
  /** The built browser shell. */
  shell: string;
  /** The application's folder, with its package.json. */
  app: string;
  userData: string;
  /** An X display to run on, as ":5"; there the desktop and its dialogs are real. */
  screen?: string | undefined;
  args?: string[];
  env?: Record<string, string>;
}

type Calls<Controls> = {
  [Name in keyof Controls]: Controls[Name] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Promise<Awaited<Result>>
    : never;
};

/** Tries again and again until there is a result. */
export async function until<Result>(
  what: string,
  look: () => Promise<Result | undefined> | Result | undefined,
  ms = 20_000,
): Promise<Result> {
  const limit = performance.now() + ms;
  while (performance.now() < limit) {
    const result = await look();
    if (result !== undefined) return result;
    await wait(20);
  }
  throw new Error(`Waited in vain for ${what}`);
}

/** Chromium's last processes may still write for a moment. */
export async function removeFolder(folder: string): Promise<void> {
  await until(`${folder} to go`, () => {
    try {
      rmSync(folder, { recursive: true, force: true });
      return true;
    } catch {
      return undefined;
    }
  });
}

export function forkShell({ shell, app, userData, screen, args = [], env = {} }: ShellOptions) {
  return fork(
    shell,
    [
      app,
      screen ? "--ozone-platform=x11" : "--headless",
      `--user-data-dir=${userData}`,
      ...loopbackOnly,
      ...args,
    ],
    {
      execArgv: ["--require", join(import.meta.dirname, "hostSide.cjs")],
      serialization: "advanced",
      silent: true,
      env: { ...process.env, CHROMIUM_PATH: chromiumPath(), ...(screen ? { DISPLAY: screen } : {}), ...env },
    },
  );
}

export async function startShell(options: ShellOptions) {
  const portFile = join(options.userData, "Chromium/DevToolsActivePort");
  rmSync(portFile, { force: true });
  const host = forkShell({ ...options, args: ["--remote-debugging-port=0", ...(options.args ?? [])] });
  const exited = once(host, "exit").then(([code]) => code as number | null);
  let output = "";
  for (const stream of [host.stdout, host.stderr]) {
    stream?.on("data", (data) => {
      output += data;
    });
  }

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
  let lastCall = 0;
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
  async function call(control: string, args: unknown[]): Promise<unknown> {
    lastCall += 1;
    const question: ControlCall = { control, id: lastCall, args };
    const answer = await new Promise<ControlAnswer>((resolve) => {
      calls.set(question.id, resolve);
      host.send(question);
    });
    if (answer.error) throw new Error(answer.error);
    return answer.result;
  }

  async function connect() {
    const port = await until("Chromium", () => {
      if (host.exitCode !== null) throw new Error(`The program ended with ${host.exitCode}:\n${output}`);
      try {
        // The file may be read while it is written; the port is whole once a second line follows.
        const [port, path] = readFileSync(portFile, "utf8").split("\n");
        return path ? port : undefined;
      } catch {
        return undefined;
      }
    });
    return chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true });
  }
  const browser = await connect().catch((error) => {
    host.kill("SIGKILL");
    throw error;
  });
  const { processInfo } = await (await browser.newBrowserCDPSession()).send("SystemInfo.getProcessInfo");
  const [context] = browser.contexts();
  if (!context) throw new Error("Chromium has no pages");
  // Otherwise Playwright would let a window close before the program is asked.
  context.on("dialog", () => {});

  const sessions = new Map<Page, Promise<CDPSession>>();
  async function windowOf(page: Page) {
    const session = sessions.get(page) ?? page.context().newCDPSession(page);
    sessions.set(page, session);
    const protocol = await session;
    return { protocol, ...(await protocol.send("Browser.getWindowForTarget")) };
  }
  async function setState(page: Page, windowState: "normal" | "minimized"): Promise<void> {
    const { protocol, windowId } = await windowOf(page);
    const set = (state: typeof windowState) =>
      protocol.send("Browser.setWindowBounds", { windowId, bounds: { windowState: state } });
    // Chromium minimises a full-screen window only by way of its normal state.
    await Promise.all(windowState === "minimized" ? [set("normal"), set("minimized")] : [set("normal")]);
  }

  return {
    /** The host's process, for what has no function here. */
    host,
    browser,
    /** Settles with the exit code. */
    exited,
    /** What the host has written to its console. */
    output: () => output,

    /** The page whose file name matches, as soon as it is there. */
    async page(file: RegExp): Promise<Page> {
      const pages = () => browser.contexts().flatMap((each) => each.pages());
      try {
        return await until(`a page like ${file}`, () => {
          if (host.exitCode !== null) throw new Error(`The program ended with ${host.exitCode}`);
          return pages().find((page) => file.test(page.url()));
        });
      } catch (error) {
        const addresses = pages().map((page) => page.url());
        throw new Error(`${error}; there are ${JSON.stringify(addresses)}, and the host wrote:\n${output}`);
      }
    },
    state: async (page: Page) => (await windowOf(page)).bounds.windowState ?? "normal",
    minimize: (page: Page) => setState(page, "minimized"),
    restore: (page: Page) => setState(page, "normal"),
    /** Asks the window to close, as its taskbar entry does; the program may refuse. */
    close: (page: Page) => page.close({ runBeforeUnload: true }),

    /** What the person picks in the next file dialog; nothing cancels it. Until then it stays open. */
    choose(...files: string[]): void {
      choices.push(files);
      answerDialogs();
    },
    /** File dialogs the program has opened, oldest first. */
    questions,
    /** Addresses that the program has handed to the system's browser. */
    opened,

    /** Functions that a module in the host offers with serveControls. */
    controls: <Controls extends object>() =>
      new Proxy({} as Calls<Controls>, {
        get:
          (_target, control: string) =>
          (...args: unknown[]) =>
            call(control, args),
      }),

    /** Holds the host's timers of one length back when their time has come, so that a short state lasts. */
    timers: (ms: number) => ({
      /** From now on they take a fifth of their time; for a limit that a test is there to reach. */
      hurry: () => call("timers", ["hurry", ms]),
      hold: () => call("timers", ["hold", ms]),
      /** How many wait. */
      due: () => call("timers", ["due", ms]),
      release: () => call("timers", ["release", ms]),
    }),

    /** Ends the program as the system does when the person logs out. */
    async quit(): Promise<void> {
      // On Windows every signal kills at once.
      if (process.platform === "win32") host.send({ signal: "SIGTERM" });
      else host.kill("SIGTERM");
      await exited;
    },
    /** Ends the program at once, as a power cut does. */
    async kill(): Promise<void> {
      if (host.exitCode === null && host.signalCode === null) {
        host.kill("SIGKILL");
        try {
          for (const { type, id } of processInfo) if (type === "browser") process.kill(id, "SIGKILL");
        } catch {
          // Chromium has seen the host go, and has ended by itself.
        }
      }
      await exited;
      await browser.close();
    },
  };
}
