import { spawn } from "node:child_process";
import { join } from "node:path";
import { findChromium } from "./chromium.mjs";
import { findElectron, sandboxCommand } from "./electron.mjs";
import { hasDisplay, installDependencies, installSystemPackages, root } from "./setup.mjs";

const standIn = hasDisplay
  ? "Chromium stands in for Electron, which isn't downloaded. To get it, set HTTPS_PROXY or ELECTRON_MIRROR, or run: node node_modules/electron/install.js"
  : "Chromium stands in for Electron, which needs a display";

/**
 * Ends with advice where Electron would abort.
 * @param {string} electron @param {string[]} args
 */
function sandboxSwitches(electron, args) {
  if (process.platform !== "linux" || args.includes("--no-sandbox")) return [];
  if (process.getuid?.() === 0) {
    console.log("Electron runs without its sandbox, which it refuses to root");
    return ["--no-sandbox"];
  }
  const command = sandboxCommand(electron);
  if (!command) return [];
  console.error(
    `This system forbids user namespaces, so Electron's sandbox has to be set up once:\n  ${command}`,
  );
  process.exit(1);
}

/**
 * Sets everything up and runs the program until it ends: in Electron where that can be had, else in the browser shell.
 * @param {string} folder of its package.json
 * @param {string[]} args
 * @param {Record<string, string>} [env]
 */
export async function launch(folder, args, env = {}) {
  installDependencies();
  // Electron doesn't start without a display.
  const electron = hasDisplay ? findElectron() : undefined;
  if (!electron) console.log(standIn);
  const switches = electron ? sandboxSwitches(electron, args) : [];
  installSystemPackages(!electron);
  const { build } = await import("./build.mjs");
  await build();

  // Under Wayland the board could not step aside to the desktop and come back.
  if (process.platform === "linux" && process.env.DISPLAY) switches.push("--ozone-platform=x11");
  const [program, ...first] = electron
    ? [electron]
    : [process.execPath, join(root, "out/browser-shell/main.js")];
  const child = spawn(program, [...first, folder, ...switches, ...args], {
    stdio: "inherit",
    // Editors that are built on Electron hand that setting down, and with it Electron would be a plain Node.
    env: { ...process.env, ELECTRON_RUN_AS_NODE: undefined, CHROMIUM_PATH: findChromium(), ...env },
  });
  // The program gets Ctrl+C by itself, and may take a moment to save its work.
  process.on("SIGINT", () => {});
  process.on("SIGTERM", () => child.kill("SIGTERM"));
  child.on("exit", (code) => process.exit(code ?? 1));
}
