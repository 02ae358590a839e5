import { spawn } from "node:child_process";
import { join } from "node:path";
import { findChromium } from "./chromium.mjs";
import { findElectron } from "./electron.mjs";
import { hasDisplay, installDependencies, installSystemPackages, root } from "./setup.mjs";

/**
 * Sets everything up and runs the program until it ends: in Electron where that can be had, else in the browser shell.
 * @param {string} edition @param {string[]} args
 * @param {Record<string, string>} [env]
 */
export async function launch(edition, args, env = {}) {
  installDependencies();
  // Electron doesn't start without a display.
  const electron = hasDisplay ? await findElectron() : undefined;
  installSystemPackages(!electron);
  const { build } = await import("./build.mjs");
  await build();

  const switches = [];
  // Under Wayland the board could not step aside to the desktop and come back.
  if (process.platform === "linux" && process.env.DISPLAY) switches.push("--ozone-platform=x11");
  // Chromium refuses to run its sandbox as root.
  if (electron && process.getuid?.() === 0) switches.push("--no-sandbox");
  const [program, ...first] = electron
    ? [electron]
    : [process.execPath, join(root, "out/browser-shell/main.js")];
  const child = spawn(program, [...first, join(root, "editions", edition), ...switches, ...args], {
    stdio: "inherit",
    env: { ...process.env, CHROMIUM_PATH: findChromium(), ...env },
  });
  // The program gets Ctrl+C by itself, and may take a moment to save its work.
  process.on("SIGINT", () => {});
  process.on("SIGTERM", () => child.kill("SIGTERM"));
  child.on("exit", (code) => process.exit(code ?? 1));
}
