import { spawn } from "node:child_process";
import { join, resolve } from "node:path";
import { installDependencies } from "./setup.mjs";

// Starts the board with two simulated writing boards on which somebody writes.

const root = resolve(import.meta.dirname, "..");
const outDir = join(root, "out/simulated-boards");

installDependencies();
const { build } = await import("vite");
await build({
  configFile: false,
  root,
  logLevel: "warn",
  build: {
    ssr: join(root, "test/boards/demo.ts"),
    outDir,
    rollupOptions: { output: { format: "cjs", entryFileNames: "demo.cjs" } },
  },
});
const child = spawn(
  process.execPath,
  [join(root, "scripts/start.mjs"), "classroom", ...process.argv.slice(2)],
  {
    stdio: "inherit",
    env: { ...process.env, NODE_OPTIONS: `--require ${JSON.stringify(join(outDir, "demo.cjs"))}` },
  },
);
// The program gets Ctrl+C by itself.
process.on("SIGINT", () => {});
process.on("SIGTERM", () => child.kill("SIGTERM"));
child.on("exit", (code) => process.exit(code ?? 1));
