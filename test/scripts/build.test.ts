import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { runInNewContext } from "node:vm";
import { expect, test } from "vitest";
import { build } from "../../scripts/build.mjs";
import { root } from "../../scripts/setup.mjs";

test("nothing that is built tells the folder it was built in", async () => {
  await build();
  // Paths come back relative to "out", so each is joined again before its text is searched.
  const telling = readdirSync(join(root, "out"), { recursive: true, encoding: "utf8" }).filter(
    (name) => /\.(c?js|html|css)$/.test(name) && readFileSync(join(root, "out", name)).includes(root),
  );
  expect(telling).toEqual([]);
});

/** What Electron's declarations give the scripts of a page. */
function callsOfPages(): string[] {
  const declared = readFileSync(join(root, "node_modules/electron/electron.d.ts"), "utf8");
  // The lazy match ends at the first closing brace indented by two spaces; without a match the
  // list of names is empty.
  const [renderer = ""] = /^ {2}namespace Renderer \{.*?^ {2}\}/ms.exec(declared) ?? [];
  return Array.from(renderer.matchAll(/^ {4}const (\w+):/gm), ([, name]) => name!);
}

test("the bridges run as a sandboxed page loads them: one file each, without Node", async () => {
  let files: [name: string, script: string][] = [];
  await build(() => {
    const folder = join(root, "out/preload");
    files = readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), "utf8")]);
  });
  expect(files.map(([name]) => name).sort()).toEqual(["board.cjs", "vexilo.cjs"]);

  const anything: object = new Proxy(() => {}, {
    // Awaiting a value whose "then" is callable would wait for it to settle, and this one never
    // would, so "then" has to be undefined.
    get: (_target, name) => (name === "then" ? undefined : anything),
    apply: () => anything,
  });
  // Walks nested objects down to their functions and awaits each call, so a rejection fails the
  // test.
  async function callAll(api: unknown): Promise<void> {
    if (typeof api === "function") await api(anything);
    else for (const member of Object.values(api as object)) await callAll(member);
  }
  for (const [file, script] of files) {
    let exposed: unknown;
    const electron = {
      ...Object.fromEntries(callsOfPages().map((name) => [name, anything])),
      contextBridge: { exposeInMainWorld: (_name: string, api: unknown) => (exposed = api) },
    };
    const require = (name: string) => {
      expect(name, file).toBe("electron");
      return electron;
    };
    // The context has no process or Buffer, so a script that reaches for them throws here.
    runInNewContext(script, { require, module: { exports: {} }, exports: {} });
    await callAll(exposed);
  }
});
