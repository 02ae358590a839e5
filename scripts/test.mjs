import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { installDependencies, installSystemPackages } from "./setup.mjs";

// Formatting, lint and types, then all tests; the last line counts the tests.

const root = resolve(import.meta.dirname, "..");
installDependencies();
installSystemPackages(true, true);

/**
 * Runs one of the installed tools; its output comes at once, or all together at its end.
 * @param {string} tool @param {string[]} args @param {"inherit" | "pipe"} output
 * @returns {Promise<boolean>} whether it found nothing wrong
 */
function run(tool, args, output = "pipe") {
  const child = spawn(process.execPath, [join(root, "node_modules", tool), ...args], {
    cwd: root,
    stdio: ["ignore", output, output],
  });
  let text = "";
  for (const stream of [child.stdout, child.stderr]) stream?.on("data", (data) => (text += data));
  return new Promise((done) => {
    child.on("exit", (code) => {
      if (code !== 0) process.stdout.write(text);
      done(code === 0);
    });
  });
}

const checks = await Promise.all([
  run("@biomejs/biome/bin/biome", ["check", "--error-on-warnings"]),
  ...["host", "page", "test"].map((side) => run("typescript/bin/tsc", ["-p", `tsconfig.${side}.json`])),
]);
const checked = checks.every(Boolean);
console.log(checked ? "Formatting, lint and types are fine" : "Formatting, lint or types need work");

const folder = mkdtempSync(join(tmpdir(), "quillet-results-"));
const results = join(folder, "results.json");
const passed = await run(
  "vitest/vitest.mjs",
  ["run", "--reporter=default", "--reporter=json", `--outputFile=${results}`, ...process.argv.slice(2)],
  "inherit",
);
const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(results, "utf8"));
rmSync(folder, { recursive: true });
console.log(`${numPassedTests} passed, ${numFailedTests} failed`);
process.exit(checked && passed ? 0 : 1);
