/*
 * Runs the TypeScript benchmarks through a Vite server that transforms modules without listening
 * on a port, and exits with 1 when `measure` answers with a falsy value.
 */
import { join } from "node:path";
import { installDependencies, installSystemPackages, root } from "./setup.mjs";

// node scripts/bench.mjs [groups of figures]

installDependencies();
installSystemPackages(true);
/**
 * Imported only here, since a static import would need Vite before the dependencies are installed.
 */
const { createServer } = await import("vite");
const { bundledText } = await import("./bundled-text.mjs");
const loader = await createServer({
  configFile: false,
  plugins: [bundledText()],
  root,
  logLevel: "warn",
  appType: "custom",
  server: { middlewareMode: true, hmr: false, ws: false, watch: null },
});
const { measure } = await loader.ssrLoadModule(join(root, "bench/index.ts"));
const fine = await measure(process.argv.slice(2));
await loader.close();
process.exit(fine ? 0 : 1);
