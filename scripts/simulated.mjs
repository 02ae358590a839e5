import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { launch } from "./launch.mjs";
import { installDependencies, root } from "./setup.mjs";

// Starts the board with two simulated writing boards on which somebody writes; "meeting" as the first argument
// starts that edition.

const args = process.argv.slice(2);
const edition = args[0] === "meeting" ? "meeting" : "classroom";
const folder = join(root, "out/simulated-boards", edition);

installDependencies();
const { build } = await import("vite");
await build({
  configFile: false,
  root,
  logLevel: "warn",
  build: {
    ssr: join(root, "test/boards/demo.ts"),
    outDir: folder,
    rollupOptions: { output: { format: "cjs", entryFileNames: "demo.cjs" } },
  },
});
const description = JSON.parse(readFileSync(join(root, "editions", edition, "package.json"), "utf8"));
writeFileSync(join(folder, "package.json"), JSON.stringify({ ...description, main: "demo.cjs" }));
await launch(folder, args.slice(edition === "meeting" ? 1 : 0), { SIMULATED_EDITION: edition });
