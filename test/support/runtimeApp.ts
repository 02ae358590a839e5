import { cpSync, mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type * as Electron from "electron";
import { onTestFinished } from "vitest";
import { build } from "../../scripts/build.mjs";
import { root } from "../../scripts/setup.mjs";
import { removeFolder, startShell } from "./shell.ts";

type Host = typeof Electron & {
  /** Kept between the functions that a test runs; the page's address and preload script are in it from the start. */
  log: string[];
  page: string;
  preload: string;
};

const main = `
const electron = require("electron");
const { join } = require("node:path");
const page = require("node:url").pathToFileURL(join(__dirname, "page.html")).href;
const host = { ...electron, log: [], page, preload: join(__dirname, "preload.js") };
electron.app.on("window-all-closed", () => {});
process.on("message", async ({ control, id, args: [code, args] }) => {
  if (control !== "run") return;
  try {
    process.send({ answered: id, result: await new Function("return " + code)()(host, ...args) });
  } catch (error) {
    process.send({ answered: id, error: String(error) });
  }
});
`;

/** The bridge of these pages: everything that Electron gives a preload script, and a note of when it ran. */
const preload = `
const { contextBridge, ipcRenderer } = require("electron");
globalThis.ofPreload = true;
contextBridge.exposeInMainWorld("bridge", {
  send: ipcRenderer.send,
  invoke: ipcRenderer.invoke,
  on(channel, listener) {
    const hear = (_event, ...args) => listener(...args);
    ipcRenderer.on(channel, hear);
    return () => ipcRenderer.off(channel, hear);
  },
  pageRan: () => document.documentElement?.dataset.ran ?? "not yet",
  parsed: document.documentElement !== null,
});
`;

const page = `<!doctype html>
<html><head><meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'self'">
<script type="module" src="./page.js"></script></head>
<body>A page</body></html>`;

/** A small application in the browser shell whose host does what the test says. */
export async function startRuntimeApp() {
  const folder = mkdtempSync(join(tmpdir(), "quillet-runtime-"));
  const app = join(folder, "app");
  mkdirSync(app);
  await build(() => cpSync(join(root, "out/browser-shell"), join(folder, "shell"), { recursive: true }));
  const files = {
    "package.json": JSON.stringify({ name: "tried", version: "1.2.3", main: "main.js" }),
    "main.js": main,
    "preload.js": preload,
    "page.html": page,
    "page.js": "window.bridgeAtStart = typeof window.bridge; document.documentElement.dataset.ran = 'yes';",
  };
  for (const [name, text] of Object.entries(files)) writeFileSync(join(app, name), text);

  const userData = join(folder, "data");
  const shell = await startShell({
    shell: join(folder, "shell/main.js"),
    app,
    userData,
    env: { TMPDIR: folder },
  });
  const { run } = shell.controls<{ run(code: string, args: unknown[]): unknown }>();
  const started = {
    ...shell,
    userData,
    /** Runs in the host; the function sees only what it is given. */
    run: <Args extends unknown[], Result>(
      code: (host: Host, ...args: Args) => Result | Promise<Result>,
      ...args: Args
    ) => run(String(code), args) as Promise<Result>,
    async stop(): Promise<void> {
      await shell.kill();
      await removeFolder(folder);
    },
  };
  try {
    onTestFinished(started.stop);
  } catch {
    // Started for a whole file, which then stops it.
  }
  return started;
}
