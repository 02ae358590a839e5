import { spawn } from "node:child_process";
import { join } from "node:path";
import { findChromium } from "./chromium.mjs";
import { findElectron } from "./electron.mjs";
import { installDependencies, installSystemPackages } from "./setup.mjs";

// node scripts/start.mjs <edition> [arguments for the program]

const [, , edition = "classroom", ...args] = process.argv;

installDependencies();
const electron = await findElectron();
installSystemPackages(!electron);
const { build, root } = await import("./build.mjs");
await build();

const app = join(root, "editions", edition);
// Under Wayland the board could not step aside to the desktop and come back.
const switches = process.platform === "linux" ? ["--ozone-platform=x11"] : [];
const [program, first] = electron
  ? [electron, switches]
  : [process.execPath, [join(root, "out/browser-shell/main.js")]];
const child = spawn(program, [...first, app, ...args], {
  stdio: "inherit",
  env: { ...process.env, CHROMIUM_PATH: findChromium() },
});
// The program gets Ctrl+C by itself, and may take a moment to save its work.
process.on("SIGINT", () => {});
process.on("SIGTERM", () => child.kill("SIGTERM"));
child.on("exit", (code) => process.exit(code ?? 1));
