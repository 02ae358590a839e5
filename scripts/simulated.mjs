import { join } from "node:path";
import { launch } from "./launch.mjs";
import { installDependencies, root } from "./setup.mjs";

// Starts the board with two simulated writing boards on which somebody writes; "meeting" as the first argument
// starts that edition.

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
const loaded = JSON.stringify(join(outDir, "demo.cjs"));
const args = process.argv.slice(2);
const edition = args[0] === "meeting" ? "meeting" : "classroom";
await launch(edition, args.slice(edition === "meeting" ? 1 : 0), {
  NODE_OPTIONS: `--require ${loaded}`,
  SIMULATED_EDITION: edition,
});
