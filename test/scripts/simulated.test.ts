/*
 * Starts the demo as a separate process with a fresh home folder, once for each edition, and
 * watches which folders its files turn up in.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readdirSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { root } from "../../scripts/setup.mjs";
import { chromiumPath, loopbackOnly } from "../support/browser.ts";
import { removeFolder } from "../support/shell.ts";

test.each([
  ["Quillet", []],
  ["Orvanta", ["meeting"]],
])("the demo of %s touches nobody's lesson, settings and files", async (name, edition) => {
  const home = mkdtempSync(join(tmpdir(), "demo-"));
  const demo = spawn(
    process.execPath,
    [join(root, "scripts/simulated.mjs"), ...edition, "--headless", "--offline", ...loopbackOnly],
    {
      env: {
        ...process.env,
        DISPLAY: "",
        HOME: home,
        XDG_CONFIG_HOME: join(home, ".config"),
        CHROMIUM_PATH: chromiumPath(),
      },
      stdio: "ignore",
    },
  );
  // Listens before anything can end the process, so the exit isn't missed.
  const ended = once(demo, "exit");
  onTestFinished(async () => {
    // The folder goes only after the process has ended, since a running one could still write to
    // it.
    demo.kill();
    await ended;
    await removeFolder(home);
  });
  // Gives the parent folder's name for each matching file: "Quillet demo/config.json" becomes
  // "Quillet demo".
  const kept = () =>
    readdirSync(home, { recursive: true, encoding: "utf8" })
      .filter((path) => /^(config.json|UserFile)$/.test(basename(path)))
      .map((path) => basename(dirname(path)));
  // Needs exactly two such files, so one in any other folder of this home keeps it from passing.
  await expect.poll(kept, { timeout: 60_000 }).toEqual([`${name} demo`, `${name} demo`]);
});
