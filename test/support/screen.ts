// An X display with a window manager, and a person in front of it with real keys and a real mouse.

import { execFile, spawn } from "node:child_process";
import { once } from "node:events";
import { promisify } from "node:util";
import { onTestFinished } from "vitest";
import { until } from "./shell.ts";

/** It ends with the test. */
export async function startScreen(width: number, height: number) {
  const server = spawn("Xvfb", ["-displayfd", "1", "-noreset", "-screen", "0", `${width}x${height}x24`], {
    stdio: ["ignore", "pipe", "ignore"],
  });
  const name = `:${Number(await once(server.stdout, "data"))}`;
  const env = { ...process.env, DISPLAY: name };
  const manager = spawn("openbox", { env, stdio: "ignore" });
  onTestFinished(() => {
    manager.kill();
    server.kill();
  });

  const run = async (program: string, ...args: (string | number)[]) =>
    (await promisify(execFile)(program, args.map(String), { env })).stdout.trim();
  /** The windows that the manager has, from the lowest up. */
  const stack = async () =>
    (await run("xprop", "-root", "_NET_CLIENT_LIST_STACKING")).match(/0x[0-9a-f]+/g) ?? [];
  await until("the window manager", async () =>
    (await run("xprop", "-root", "_NET_SUPPORTING_WM_CHECK")).includes("0x") ? true : undefined,
  );

  return {
    name,
    stack,
    /** From now on notes every place that a window is given, however briefly; the answer tells them. */
    watchPlaces() {
      const watcher = spawn("xev", ["-root", "-event", "substructure"], { env });
      onTestFinished(() => void watcher.kill());
      let events = "";
      watcher.stdout.on("data", (data) => {
        events += data;
      });
      return () =>
        [...events.matchAll(/window \w+, \((-?\d+),(-?\d+)\), width (\d+), height (\d+)/g)].map((told) => {
          const [x = 0, y = 0, width = 0, height = 0] = told.slice(1).map(Number);
          return { x, y, width, height };
        });
    },
    /** Arguments of xdotool, as "key", "ctrl+s". */
    act: (...args: (string | number)[]) => run("xdotool", ...args),
    /** As xprop words it; empty for a window that is gone. */
    property: (window: string, property: string) => run("xprop", "-id", window, property).catch(() => ""),
  };
}
