import { readdirSync, readFileSync } from "node:fs";
import { join, posix } from "node:path";
import { expect, test } from "vitest";
import { root } from "../scripts/setup.mjs";

const page = (...names: string[]) => names.map((name) => `renderer/src/${name}`);
const common = page("ai", "document", "export", "ink", "phones", "storage", "ui", "writingBoards");

/** What the folders of src may import besides themselves and `shared`; ARCHITECTURE.md says what they hold. */
const allowed: Record<string, string[]> = {
  shared: [],
  main: ["renderer/strings", "chat-scripts", "phone-pages"],
  preload: [],
  "chat-scripts": [],
  "phone-pages": [],
  "browser-shell": [],
  "renderer/strings": [],
  "renderer/vexilo": ["renderer/strings", ...page("ui")],
  // The pages' entries.
  "renderer/src": ["renderer/strings"],
  "renderer/src/language.ts": ["renderer/strings"],
  "renderer/src/appVersion.ts": [],
  "renderer/src/withoutHost.ts": [],
  "renderer/src/document": [],
  "renderer/src/ink": page("document"),
  "renderer/src/storage": page("document", "ink", "ui"),
  "renderer/src/export": page("document", "ink"),
  "renderer/src/writingBoards": page("document", "ink"),
  "renderer/src/ui": [],
  "renderer/src/ai": page("ui"),
  "renderer/src/aiBar": page("ui"),
  "renderer/src/phones": page("document", "export", "ui"),
  "renderer/src/classroom": common,
  "renderer/src/meeting": [...common, "renderer/strings"],
};
const openToPages = page("language.ts", "appVersion.ts", "withoutHost.ts");
const outsideSrc = ["../resources", "../node_modules"];

type Import = readonly [from: string, to: string];

const imports = readdirSync(join(root, "src"), { recursive: true, encoding: "utf8" })
  .map((file) => file.replaceAll("\\", "/"))
  .filter((file) => /(?<!\.test)\.(ts|css)$/.test(file))
  .flatMap((file) =>
    [
      ...readFileSync(join(root, "src", file), "utf8").matchAll(/(?:from |import[ (]|URL\()\s*"(\.[^"?]*)/g),
    ].map(([, path]): Import => [file, posix.join(posix.dirname(file), path!)]),
  );

const inside = (path: string, folder: string) => `${path}/`.startsWith(`${folder}/`);

/** Each as the way from a name back to itself. */
function cycles(edges: Import[]): string[] {
  const next = new Map<string, Set<string>>();
  for (const [from, to] of edges) next.set(from, (next.get(from) ?? new Set<string>()).add(to));
  const seen = new Set<string>();
  function walk(name: string, way: string[]): string[] {
    if (way.includes(name)) return [[...way.slice(way.indexOf(name)), name].join(" > ")];
    if (seen.has(name)) return [];
    seen.add(name);
    return [...(next.get(name) ?? [])].flatMap((to) => walk(to, [...way, name]));
  }
  return [...next.keys()].flatMap((name) => walk(name, []));
}

test("each folder imports only what lies below it", () => {
  const against = imports.filter(([from, to]) => {
    const home = Object.keys(allowed).findLast((folder) => inside(from, folder));
    if (!home || to.endsWith(".test.ts")) return true;
    const open = [home, ...allowed[home]!, ...outsideSrc];
    if (home !== "browser-shell") open.push("shared");
    if (inside(home, "renderer/src")) open.push(...openToPages);
    return !open.some((folder) => inside(to, folder));
  });
  expect(imports.length).toBeGreaterThan(1000);
  expect(against).toEqual([]);
});

/** The two folders side by side that an import leads from and to, however deep in them its files lie. */
function neighbours([from, to]: Import): Import[] {
  const [one, other] = [from.split("/").slice(0, -1), to.split("/").slice(0, -1)];
  const fork = one.findIndex((name, depth) => name !== other[depth]);
  // A folder's start joins the folders in it, and they use what it holds for all of them.
  if (fork < 0 || fork >= other.length) return [];
  return [[one.slice(0, fork + 1).join("/"), other.slice(0, fork + 1).join("/")]];
}

test("no files and no folders import each other", () => {
  expect(cycles(imports)).toEqual([]);
  expect(cycles(imports.flatMap(neighbours))).toEqual([]);
});
