import { readdirSync, readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";

const library = dirname(createRequire(import.meta.url).resolve("pdfjs-dist/package.json"));

/**
 * Lays what the PDF renderer loads by name beside the pages, in pdf/: character maps, fonts that PDFs may leave out,
 * picture decoders and a colour profile. Its script engine stays behind, since no script of a PDF is ever run.
 * @returns {import("vite").Plugin}
 */
export function pdfAssets() {
  return {
    name: "pdf-assets",
    generateBundle() {
      for (const folder of ["cmaps", "standard_fonts", "wasm", "iccs"]) {
        for (const name of readdirSync(join(library, folder))) {
          if (/quickjs/i.test(name)) continue;
          const source = readFileSync(join(library, folder, name));
          this.emitFile({ type: "asset", fileName: `pdf/${folder}/${name}`, source });
        }
      }
    },
  };
}
