/*
 * Runs an application's main script in plain Node with a substitute for the "electron" module,
 * then starts the Chromium that shows its pages. The order matters: the arguments are rearranged
 * and the module loader is patched before the application's script loads, since that script may
 * use both at once. The engine waits for a later turn of the event loop, and the profile and
 * switches are read only then, after the script's first run. Readiness is announced last, once the
 * engine runs and the displays are known.
 */
import { readFileSync } from "node:fs";
import Module from "node:module";
import { join, resolve } from "node:path";
import type * as Electron from "electron";
import { createApp, type Description } from "./app.ts";
import { BaseWindow } from "./baseWindow.ts";
import { BrowserWindow } from "./browserWindow.ts";
import { ClipboardItem, clipboard } from "./clipboard.ts";
import { realDesktop, remoteDesktop } from "./desktop.ts";
import { desktopCapturer } from "./desktopCapturer.ts";
import { startEngine } from "./engine.ts";
import { ipcMain } from "./ipcMain.ts";
import { nativeImage } from "./nativeImage.ts";
import { net } from "./net.ts";
import { readDisplays, screen } from "./screen.ts";
import { session } from "./session.ts";
import { createDialog, createShell, menu } from "./system.ts";
import { WebContentsView } from "./webContentsView.ts";

// Runs an Electron application without Electron: node main.js <folder of its package.json> [arguments].

const [, , folder = ".", ...args] = process.argv;
const appFolder = resolve(folder);
const description: Description = JSON.parse(readFileSync(join(appFolder, "package.json"), "utf8"));
// The folder takes the script's place: "node main.js notes --headless" leaves the program with
// Node's path, the full path of notes and "--headless".
process.argv = [process.execPath, appFolder, ...args];

const hasDisplay =
  process.platform !== "linux" || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
/**
 * On Linux a missing display has the same effect as the switch; elsewhere a display is taken for
 * granted.
 */
const headless = args.includes("--headless") || !hasDisplay;
const desktop = headless ? remoteDesktop() : realDesktop;

const life = createApp(description);
const electron: Partial<Record<keyof typeof Electron, unknown>> = {
  app: life.app,
  BaseWindow,
  BrowserWindow,
  ClipboardItem,
  clipboard,
  desktopCapturer,
  dialog: createDialog(desktop, life.app.getName()),
  ipcMain,
  Menu: menu,
  nativeImage,
  net,
  screen,
  session,
  shell: createShell(desktop),
  WebContentsView,
};

/** Node's own loader of modules; its declarations leave this out. */
const loader = Module as unknown as { _load(name: string, ...rest: unknown[]): unknown };
const load = loader._load;
// Only the exact name "electron" is caught; other names go on to Node's loader with their
// remaining arguments untouched.
loader._load = (name, ...rest) => (name === "electron" ? electron : load(name, ...rest));

for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => life.app.quit());
load(join(appFolder, description.main));

async function startPages(): Promise<void> {
  if (!hasDisplay) console.log("The program runs without a window, as there is no display");
  const options = { profile: life.profile(), headless, switches: life.switches() };
  const onEnd = () => {
    // Once the program has ended by itself, Chromium's end is no news and isn't reported.
    if (!life.hasEnded()) console.error("Chromium has ended, and the program with it");
    life.app.exit(1);
  };
  await startEngine(options, onEnd);
  // Must come before readiness, so that code waiting for it finds the displays already read.
  await readDisplays();
  life.becomeReady();
}

// A second start asks to quit at once and needs no browser for that.
setImmediate(() => {
  if (life.hasEnded()) return;
  startPages().catch((error) => {
    console.error("Chromium can't be started:", error.message);
    process.exit(1);
  });
});
