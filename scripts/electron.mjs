import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./setup.mjs";

const folder = join(root, "node_modules/electron");
/** Goes with the package, so that another version is tried anew. */
const triedMark = join(folder, "tried-to-fetch");
const limitMs = 4000;

function installedElectron() {
  try {
    const program = join(folder, "dist", readFileSync(join(folder, "path.txt"), "utf8"));
    return existsSync(program) ? program : undefined;
  } catch {
    return undefined;
  }
}

/** Whether the server of Electron's releases, or the mirror that npm is set to, answers at all. */
async function canFetch() {
  const { ELECTRON_MIRROR, npm_config_electron_mirror, ELECTRON_SKIP_BINARY_DOWNLOAD } = process.env;
  if (ELECTRON_SKIP_BINARY_DOWNLOAD) return false;
  const server =
    ELECTRON_MIRROR ?? npm_config_electron_mirror ?? "https://github.com/electron/electron/releases/";
  try {
    await fetch(server, { method: "HEAD", signal: AbortSignal.timeout(limitMs) });
    return true;
  } catch {
    return false;
  }
}

/** Electron's program; undefined where it can't be had, which is found out only once. */
export async function findElectron() {
  const installed = installedElectron();
  if (installed || existsSync(triedMark)) return installed;
  if (await canFetch()) spawnSync(process.execPath, [join(folder, "install.js")], { stdio: "inherit" });
  const fetched = installedElectron();
  if (!fetched) writeFileSync(triedMark, "");
  return fetched;
}
