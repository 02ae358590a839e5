import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { createRequire, isBuiltin } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { root } from "./setup.mjs";

// Packs both editions for Linux around a stand-in for Electron's binary, and sees that each holds all it loads and
// starts with the runtime that every desktop can run.
// Run it after a change of dependencies, of the build or of editions/. It takes the packager, so no test runs it.

const editions = { classroom: "Quillet", meeting: "Orvanta" };
/** Outside the repository, so that nothing is found in its node_modules. */
const scratch = mkdtempSync(join(tmpdir(), "quillet-package-"));

/** As much of Electron as the packager touches: a file with the mark by which it finds the fuses. */
function standIn() {
  const folder = join(scratch, "electron");
  for (const name of ["locales", "resources"]) mkdirSync(join(folder, name), { recursive: true });
  writeFileSync(join(folder, "electron"), "dL7pKGdnNz796PbbjQWNKmHXBZaB9tsX\x01\x09101100011", {
    mode: 0o755,
  });
  writeFileSync(join(folder, "LICENSE"), "");
  return folder;
}

const runtime = "a runtime that needs no library";

/** As much of the AppImage tools as the packager uses, laid out as those are whose runtime needs no library. */
function standInTools() {
  const folder = join(scratch, "appimage");
  for (const name of ["runtimes", `lib/${process.arch}`]) mkdirSync(join(folder, name), { recursive: true });
  writeFileSync(join(folder, `runtimes/runtime-${process.arch}`), runtime);
  writeFileSync(join(folder, "desktop-file-validate"), "");
  // It leaves room for the runtime at the start of the image.
  writeFileSync(join(folder, "mksquashfs"), '#!/bin/sh\nhead -c "$4" /dev/zero > "$2"\n', { mode: 0o755 });
  return folder;
}

/** @param {string} folder @param {string} inner */
const filesOf = (folder, inner) =>
  readdirSync(join(folder, inner), { recursive: true, encoding: "utf8" })
    .map((name) => join(inner, name))
    .filter((name) => statSync(join(folder, name)).isFile());

/** @param {string} app */
function checkFiles(app) {
  const built = filesOf(root, "out").filter(
    (name) => !/^out.(browser-shell|simulated-boards|built-from)/.test(name),
  );
  const wanted = [...built, ...filesOf(root, "resources")];
  assert.deepEqual(
    wanted.filter((name) => !existsSync(join(app, name))),
    [],
    "Files are missing",
  );
  return wanted.length;
}

/** Loads what the host does not carry in its bundle. @param {string} app */
function checkLibraries(app) {
  const host = filesOf(app, "out/main")
    .map((name) => readFileSync(join(app, name), "utf8"))
    .join("\n");
  const named = [...host.matchAll(/\b(?:require|import)\("([^."][^"]*)"\)/g)].map(([, name = ""]) => name);
  const libraries = [...new Set(named)].filter((name) => name !== "electron" && !isBuiltin(name));
  const load = createRequire(join(app, "out/main/index.js"));
  for (const name of libraries) load(name);
  // These two load the rest of themselves only when they are used.
  load("node-hid").getHidapiVersion();
  new (load("@microsoft/signalr").HubConnectionBuilder)().withUrl("http://localhost/").build();
  return libraries;
}

/** The system loads no native code out of an archive. @param {string} app @param {string} archive */
function checkNativeCode(app, archive) {
  const native = filesOf(app, "node_modules").filter((name) => name.endsWith(".node"));
  assert.deepEqual(
    native.filter((name) => !existsSync(join(`${archive}.unpacked`, name))),
    [],
    "Native code is inside the archive",
  );
}

/** @param {string} output */
function checkImage(output) {
  const image = readdirSync(output).find((name) => name.endsWith(".AppImage")) ?? "";
  const head = readFileSync(join(output, image), "utf8").slice(0, runtime.length);
  assert.equal(head, runtime, "The AppImage starts with another runtime");
}

try {
  const electron = standIn();
  const env = { ...process.env, APPIMAGE_TOOLS_PATH: standInTools() };
  for (const [edition, product] of Object.entries(editions)) {
    const output = join(scratch, edition);
    const options = ["--linux", `-c.electronDist=${electron}`, `-c.directories.output=${output}`];
    execFileSync(process.execPath, [join(root, "scripts/package.mjs"), edition, ...options], {
      stdio: "inherit",
      env,
    });
    checkImage(output);
    const folder = readdirSync(output).find((name) => name.endsWith("-unpacked")) ?? "";
    const archive = join(output, folder, "resources/app.asar");
    const app = join(output, "app");
    createRequire(join(root, "editions/packager/package.json"))("@electron/asar").extractAll(archive, app);

    const { productName, main } = JSON.parse(readFileSync(join(app, "package.json"), "utf8"));
    assert.equal(productName, product, "The host tells its edition by this name");
    assert.ok(existsSync(join(app, main)), `${main} is missing`);
    const files = checkFiles(app);
    const libraries = checkLibraries(app);
    checkNativeCode(app, archive);
    console.log(`${product} holds all ${files} files, and loads ${libraries.join(", ")}`);
  }
} finally {
  rmSync(scratch, { recursive: true, force: true });
}
