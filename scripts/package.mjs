/*
 * Installs the root's dependencies and the packager's own, builds the program, then runs
 * electron-builder with the edition's packaging.yml from the root; extra arguments come last.
 */
import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { installDependencies, root } from "./setup.mjs";

// node scripts/package.mjs <edition> [arguments for electron-builder]: an installer for the system it runs on.

const [, , edition = "classroom", ...args] = process.argv;
const packager = join(root, "editions/packager");

installDependencies();
installDependencies(packager);
const { build } = await import("./build.mjs");
await build();
const builder = join(packager, "node_modules/electron-builder/cli.js");
const config = `editions/${edition}/packaging.yml`;
const { status } = spawnSync(process.execPath, [builder, "--config", config, "--publish", "never", ...args], {
  cwd: root,
  stdio: "inherit",
});
// The status is null when a signal ended the packager, which counts as failure.
process.exit(status ?? 1);
