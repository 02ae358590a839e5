/*
 * Exercises the search for Electron and the advice about its sandbox in temporary folders, with
 * small scripts in place of the real installer and the unshare command. Each test changes one
 * condition at a time and relies on what the earlier steps left in the folder, so the order of the
 * expectations matters.
 */
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { findElectron, sandboxCommand } from "../../scripts/electron.mjs";

function makeFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "quillet-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  mkdirSync(join(folder, "dist"));
  return folder;
}

/** Counts its runs, and gets through only by one proxy. */
const installer = `
const fs = require("node:fs");
process.chdir(__dirname);
fs.appendFileSync("runs", "x");
if (!process.env.ELECTRON_GET_USE_PROXY || process.env.https_proxy !== "http://school") throw new Error("no way");
fs.writeFileSync("dist/electron", "");
fs.writeFileSync("path.txt", "electron");`;

test("a failed download is tried again on another day, or with another proxy or mirror", () => {
  // Keeps the output quiet and records the calls, which the check of the error message needs.
  for (const kind of ["log", "error"] as const) vi.spyOn(console, kind).mockImplementation(() => {});
  const folder = makeFolder();
  writeFileSync(join(folder, "install.js"), installer);
  // Pairs the path found with the installer's runs so far; the count grows by one letter a run and
  // is never reset.
  const start = (env = {}) => [findElectron(folder, env), readFileSync(join(folder, "runs"), "utf8").length];

  expect(start()).toEqual([undefined, 1]);
  expect(console.error).toHaveBeenCalledWith("That failed: Error: no way");
  // The count stays at 1: with the same environment and a fresh mark, the installer isn't run
  // again.
  expect(start()).toEqual([undefined, 1]);
  // Dates the mark back to 1970, so the failure counts as one from another day.
  utimesSync(join(folder, "tried-to-fetch"), 0, 0);
  expect(start()).toEqual([undefined, 2]);
  expect(start({ ELECTRON_MIRROR: "http://mirror" })).toEqual([undefined, 3]);
  // The installer succeeds only if the npm setting reaches it as https_proxy with
  // ELECTRON_GET_USE_PROXY set.
  expect(start({ npm_config_https_proxy: "http://school" })).toEqual([join(folder, "dist/electron"), 4]);
});

test.runIf(process.platform === "linux")(
  "the sandbox's helper is asked for only where namespaces are forbidden",
  () => {
    const folder = makeFolder();
    const helper = join(folder, "dist/chrome-sandbox");
    writeFileSync(helper, "");
    // PATH holds just this folder, so the machine's own unshare can't decide the result.
    const command = () => sandboxCommand(join(folder, "dist/electron"), { PATH: folder });
    const answerWith = (code: number) => {
      writeFileSync(join(folder, "unshare"), `#!/bin/sh\nexit ${code}`);
      chmodSync(join(folder, "unshare"), 0o755);
    };

    // No unshare exists yet, and that alone doesn't lead to a command.
    expect(command()).toBeUndefined();
    answerWith(0);
    expect(command()).toBeUndefined();
    answerWith(1);
    expect(command()).toBe(`sudo chown root '${helper}' && sudo chmod 4755 '${helper}'`);
  },
);
