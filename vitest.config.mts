import { defineConfig } from "vitest/config";
import { bundledText } from "./scripts/bundled-text.mjs";

export default defineConfig({
  test: {
    // Many tests start several processes of their own.
    maxWorkers: "60%",
    projects: [
      {
        plugins: [bundledText()],
        test: {
          name: "unit",
          include: ["src/**/*.test.ts"],
          environment: "node",
          // A busy machine stretches a test of a moment to seconds.
          testTimeout: 30_000,
          hookTimeout: 30_000,
          expect: { poll: { timeout: 20_000 } },
        },
      },
      {
        plugins: [bundledText()],
        test: {
          name: "program",
          include: ["test/**/*.test.ts"],
          environment: "node",
          testTimeout: 180_000,
          hookTimeout: 120_000,
          // Pages and programs are slow on a busy machine.
          expect: { poll: { timeout: 20_000 } },
        },
      },
    ],
  },
});
