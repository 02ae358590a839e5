import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { root } from "./setup.mjs";

const stamp = join(root, "out/built-from");
const lock = join(root, "out/building");
const longestBuildMs = 120_000;
const inputs = [
  "src",
  "electron.vite.config.ts",
  "package-lock.json",
  "scripts/build.mjs",
  "scripts/bundled-text.mjs",
  "scripts/pdf-assets.mjs",
];

/** Changes with every file that the program is built from. */
function fingerprint() {
  const hash = createHash("sha256");
  for (const input of inputs) {
    const path = join(root, input);
    const inside = statSync(path).isDirectory()
      ? readdirSync(path, { recursive: true, encoding: "utf8" })
      : [""];
    for (const name of inside.sort()) {
      const { mtimeMs, size } = statSync(join(path, name));
      if (!name.endsWith(".test.ts")) hash.update(`${input}/${name} ${mtimeMs} ${size}\n`);
    }
  }
  return hash.digest("hex");
}

/** A build that was killed leaves its lock behind, and another process may have got its number since. */
function holderIsGone() {
  try {
    if (Date.now() - statSync(lock).mtimeMs > longestBuildMs) return true;
    process.kill(Number(readFileSync(lock, "utf8")), 0);
    return false;
  } catch (error) {
    return error.code === "ESRCH";
  }
}

/** Tests and starts may build at the same time. */
async function takeLock() {
  mkdirSync(join(root, "out"), { recursive: true });
  for (;;) {
    try {
      writeFileSync(lock, String(process.pid), { flag: "wx" });
      return;
    } catch (error) {
      if (error.code !== "EEXIST") throw error;
      if (holderIsGone()) rmSync(lock, { force: true });
      else await wait(50);
    }
  }
}

async function buildShell() {
  const { build } = await import("vite");
  const source = join(root, "src/browser-shell");
  const outDir = join(root, "out/browser-shell");
  const shared = { configFile: /** @type {const} */ (false), root, logLevel: /** @type {const} */ ("warn") };
  await build({
    ...shared,
    ssr: { noExternal: ["ws", "pngjs", "jpeg-js"] },
    build: {
      ssr: join(source, "main.ts"),
      outDir,
      rollupOptions: { output: { format: "cjs", entryFileNames: "main.js" } },
    },
  });
  await build({
    ...shared,
    build: {
      lib: {
        entry: join(source, "page/index.ts"),
        name: "browserShell",
        formats: ["iife"],
        fileName: () => "page.js",
      },
      outDir,
      emptyOutDir: false,
    },
  });
}

/**
 * Builds the program and the browser shell into out/, unless nothing has changed since.
 * @param {() => void} [use] runs while nobody else can build
 */
export async function build(use) {
  await takeLock();
  try {
    const wanted = fingerprint();
    if (!existsSync(stamp) || readFileSync(stamp, "utf8") !== wanted) {
      rmSync(stamp, { force: true });
      const tool = join(root, "node_modules/electron-vite/bin/electron-vite.js");
      execFileSync(process.execPath, [tool, "build", "--logLevel", "warn"], { cwd: root, stdio: "inherit" });
      await buildShell();
      writeFileSync(
        join(root, "out/vexilo-dev-flags.json"),
        JSON.stringify({ hidSim: false, uiTest: false }),
      );
      writeFileSync(stamp, wanted);
    }
    use?.();
  } finally {
    rmSync(lock, { force: true });
  }
}
