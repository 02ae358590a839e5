/*
 * Configures the three builds of electron-vite: the main process, the preload scripts and the
 * renderer's pages. Paths are resolved from this file's folder, so they don't depend on the
 * working directory. The time of the build is taken once, when the configuration loads, and goes
 * into the renderer's code as a constant.
 */
import { resolve } from "node:path";
import { defineConfig } from "electron-vite";
import { bundledText, quietChecks } from "./scripts/bundled-text.mjs";
import { pdfAssets } from "./scripts/pdf-assets.mjs";

const preload = (name: string) => resolve(import.meta.dirname, "src/preload", name);
const page = (name: string) => resolve(import.meta.dirname, "src/renderer", name);

/** Local time as "2026-01-31T09:05:00". */
const buildStamp = new Date().toLocaleString("sv").replace(" ", "T");

/**
 * The keys of the preload inputs name their output, so `board` becomes board.cjs. The build stamp
 * passes through JSON.stringify because `define` inserts its text as code, where a bare date would
 * not be a string.
 */
export default defineConfig({
  main: {
    plugins: [bundledText()],
    build: {
      rollupOptions: { input: resolve(import.meta.dirname, "src/main/index.ts"), checks: quietChecks },
    },
  },
  preload: {
    build: {
      // A sandboxed page's script can load no second file.
      isolatedEntries: true,
      rollupOptions: {
        input: { board: preload("board.ts"), vexilo: preload("vexilo.ts") },
        output: { format: "cjs", entryFileNames: "[name].cjs" },
      },
    },
  },
  renderer: {
    plugins: [pdfAssets()],
    root: resolve(import.meta.dirname, "src/renderer"),
    define: { "import.meta.env.VITE_BUILD_STAMP": JSON.stringify(buildStamp) },
    build: {
      rollupOptions: {
        input: {
          "ai-bar": page("ai-bar.html"),
          classroom: page("classroom.html"),
          "classroom-splash": page("classroom-splash.html"),
          meeting: page("meeting.html"),
          "meeting-splash": page("meeting-splash.html"),
          vexilo: page("vexilo/index.html"),
          "vexilo-draw": page("vexilo/draw.html"),
          "vexilo-calib": page("vexilo/calib-overlay.html"),
        },
      },
    },
  },
});
