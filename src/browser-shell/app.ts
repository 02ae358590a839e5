/*
 * Builds the shell's counterpart of Electron's app object, along with the hooks by which the shell
 * itself drives it. The windows report through windowEvents, and the listeners here turn those
 * reports into app events or into the end of the process. Quitting is a state that outlasts the
 * call: quit() sets it and asks the windows to close, a refusal clears it, and the closing of the
 * last window completes it through end().
 */
import { EventEmitter } from "node:events";
import { existsSync } from "node:fs";
import { isAbsolute, join } from "node:path";
import type { App, CommandLine } from "electron";
import { BaseWindow } from "./baseWindow.ts";
import { windowEvents } from "./browserWindow.ts";
import { endEngine } from "./engine.ts";
import { createEvent } from "./events.ts";
import { takeInstanceLock } from "./instanceLock.ts";
import type { Part } from "./part.ts";
import { systemFolders } from "./paths.ts";

/** The package description of the started application. */
export interface Description {
  name: string;
  productName?: string;
  version: string;
  main: string;
}

/**
 * For --user-data-dir=/tmp/a the slice drops two dashes, 13 characters of the name and the equals
 * sign, 16 in all, and leaves /tmp/a.
 */
const switchValue = (name: string) =>
  process.argv.find((each) => each.startsWith(`--${name}=`))?.slice(name.length + 3);

export function createApp(description: Description) {
  const name = description.productName ?? description.name;
  const system = systemFolders();
  const paths = new Map(
    Object.entries({ ...system, userData: switchValue("user-data-dir") ?? join(system.appData, name) }),
  );
  // Read afresh on each use, so that a later setPath moves the instance lock and the profile too.
  const userData = () => paths.get("userData")!;
  const switches: string[] = [];
  let quitting = false;
  let ended = false;
  let becomeReady = () => {};
  const ready = new Promise<void>((resolve) => {
    becomeReady = resolve;
  });

  const commandLine = {
    appendSwitch(key: string, value?: string): void {
      switches.push(value ? `--${key}=${value}` : `--${key}`);
    },
  } satisfies Part<CommandLine>;

  // Stopping the engine takes time, and further calls may come meanwhile; they return at once, so
  // the first code stands.
  async function end(code: number): Promise<void> {
    if (ended) return;
    ended = true;
    await endEngine();
    process.exit(code);
  }

  const members = {
    commandLine: commandLine as unknown as CommandLine,
    isPackaged: false,
    getName: () => name,
    getVersion: () => description.version,
    getPath(key: Parameters<App["getPath"]>[0]): string {
      const path = paths.get(key);
      if (path === undefined) throw new Error(`Failed to get '${key}' path`);
      return path;
    },
    setPath(key: string, path: string): void {
      if (!isAbsolute(path)) throw new Error("Path must be absolute");
      if (!paths.has(key) || !existsSync(path)) throw new Error("Failed to set path");
      paths.set(key, path);
    },
    whenReady: () => ready,
    requestSingleInstanceLock: () =>
      takeInstanceLock(userData(), ({ args, folder }) =>
        app.emit("second-instance", createEvent({}), args, folder, null),
      ),
    setAppUserModelId(): void {},
    setDesktopName(): void {},
    setLoginItemSettings(): void {},
    quit(): void {
      if (quitting) return;
      const event = createEvent({});
      // Set before the event goes out, so that a listener which calls quit() again doesn't start a
      // second round.
      quitting = true;
      app.emit("before-quit", event);
      if (event.defaultPrevented) {
        quitting = false;
        return;
      }
      const windows = BaseWindow.getAllWindows();
      for (const window of windows) window.close();
      // With windows open, the listener for closed ones ends the process after the last; without
      // any, that event would not come.
      if (windows.length === 0) end(0);
    },
    exit(code = 0): void {
      for (const window of BaseWindow.getAllWindows()) window.destroy();
      end(code);
    },
  } satisfies Part<App>;
  const app = Object.assign(new EventEmitter(), members) as unknown as App;

  windowEvents.on("created", (window) => app.emit("browser-window-created", createEvent({}), window));
  windowEvents.on("refused", () => {
    quitting = false;
  });
  windowEvents.on("closed", () => {
    if (BaseWindow.getAllWindows().length > 0 || ended) return;
    // emit answers false when nobody listens for window-all-closed, and then the app quits by
    // itself.
    if (quitting) end(0);
    else if (!app.emit("window-all-closed")) app.quit();
  });

  return {
    app,
    profile: () => join(userData(), "Chromium"),
    /** What the program and its caller want Chromium to know. */
    switches: () => [...process.argv.filter((each) => /^--(?!user-data-dir)/.test(each)), ...switches],
    hasEnded: () => ended,
    becomeReady,
  };
}
