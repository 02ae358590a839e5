import { execFileSync } from "node:child_process";
import { installDependencies, root } from "./setup.mjs";

// node scripts/package.mjs <edition> [arguments for electron-builder]: an installer for the system it runs on.

const [, , edition = "classroom", ...args] = process.argv;
/** Not among the dependencies, because nothing else needs it. */
const builder = "electron-builder@25.1.8";

installDependencies();
const { build } = await import("./build.mjs");
await build();
const config = `editions/${edition}/packaging.yml`;
execFileSync("npx", ["--yes", builder, "--config", config, "--publish", "never", ...args], {
  cwd: root,
  stdio: "inherit",
  shell: process.platform === "win32",
});
