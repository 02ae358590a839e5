import { join, resolve } from "node:path";
import { build } from "vite";

const root = resolve(import.meta.dirname, "../..");
const outDir = join(root, "out/simulated-boards");

/**
 * Builds the scripts that put simulated boards into the host and returns the file of one of them. It is loaded
 * before the host, by Node's option --require.
 * @param {"demo" | "remote"} name
 */
export async function buildBoards(name) {
  await build({
    configFile: false,
    root,
    logLevel: "warn",
    build: {
      ssr: join(import.meta.dirname, `${name}.ts`),
      outDir,
      emptyOutDir: false,
      rollupOptions: { output: { format: "cjs", entryFileNames: "[name].cjs" } },
    },
  });
  return join(outDir, `${name}.cjs`);
}
