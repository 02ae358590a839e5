import { spawn } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { installDependencies, installSystemPackages, root } from "./setup.mjs";

// Formatting, lint and types, then all tests; the last line counts the tests.

installDependencies();
installSystemPackages(true, true);

/** Whatever a test leaves behind goes with this folder. */
const folder = mkdtempSync(join(tmpdir(), "quillet-"));
for (const name of ["TMPDIR", "TEMP", "TMP"]) process.env[name] = folder;
// Ctrl+C ends the tools, and then this.
process.on("SIGINT", () => {});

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

const results = join(folder, "results.json");
const passed = await run(
  "vitest/vitest.mjs",
  ["run", "--reporter=default", "--reporter=json", `--outputFile=${results}`, ...process.argv.slice(2)],
  "inherit",
);
if (existsSync(results)) {
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(results, "utf8"));
  console.log(`${numPassedTests} passed, ${numFailedTests} failed`);
}
rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
process.exit(checked && passed ? 0 : 1);
