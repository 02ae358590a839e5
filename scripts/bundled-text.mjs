import { relative, resolve } from "node:path";
import { build } from "vite";

const query = "?bundled";

/** Builds within a build take their time, which the bundler would report as a slow plugin. */
export const quietChecks = { bundlerTimings: false };

/**
 * Lets the host import code for pages that can load no file of ours, such as a phone's or a chat service's:
 * `import script from "./pad.ts?bundled"` is the module with all that it imports as one text. Run, that text leaves the
 * module's exports in the variable `bundled`. A style sheet is imported the same way.
 * @returns {import("vite").Plugin}
 */
export function bundledText() {
  let root = "";
  return {
    name: "bundled-text",
    enforce: "pre",
    configResolved(config) {
      root = config.root;
    },
    async resolveId(source, importer) {
      if (!source.endsWith(query)) return null;
      const file = await this.resolve(source.slice(0, -query.length), importer);
      // The name stands in comments of what is built, which has no business with the folder that it was built in.
      // The ending keeps Vite's own handling of style sheets away.
      return file && `\0bundled:${relative(root, file.id)}.js`;
    },
    async load(id) {
      const entry = /^\0bundled:(.*)\.js$/.exec(id)?.[1];
      return entry ? `export default ${JSON.stringify(await bundle(resolve(root, entry)))};` : null;
    },
  };
}

/** @param {string} entry */
async function bundle(entry) {
  const styles = entry.endsWith(".css");
  const built = await build({
    configFile: false,
    logLevel: "warn",
    build: {
      write: false,
      // Phones keep their browsers for years.
      target: ["es2020", "safari14", "chrome87"],
      rollupOptions: { ...(styles ? { input: entry } : {}), checks: quietChecks },
      ...(styles ? {} : { lib: { entry, name: "bundled", formats: ["iife"] } }),
    },
  });
  const files = [built].flat().flatMap((result) => ("output" in result ? result.output : []));
  return files.map((file) => (file.type === "chunk" ? file.code : String(file.source))).join("");
}
