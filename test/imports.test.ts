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
  // The pages' entries and their language.
  "renderer/src": ["renderer"],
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

type Import = readonly [from: string, to: string];

const imports = readdirSync(join(root, "src"), { recursive: true, encoding: "utf8" })
  .map((file) => file.replaceAll("\\", "/"))
  .filter((file) => file.endsWith(".ts") && !file.endsWith(".test.ts"))
  .flatMap((file) =>
    [...readFileSync(join(root, "src", file), "utf8").matchAll(/(?:from |import[ (])"(\.[^"?]*)/g)].map(
      ([, path]): Import => [file, posix.join(posix.dirname(file), path!)],
    ),
  )
  .filter(([, to]) => !to.startsWith(".."));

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
    if (!home) return true;
    const open = [home, ...allowed[home]!];
    if (home !== "browser-shell") open.push("shared");
    if (inside(home, "renderer/src")) open.push(...openToPages);
    return !open.some((folder) => inside(to, folder));
  });
  expect(imports.length).toBeGreaterThan(1000);
  expect(against).toEqual([]);
});

test("no files and no folders import each other", () => {
  expect(cycles(imports)).toEqual([]);
  // A folder's start joins the folders in it, and they use what it holds for all of them.
  const between = imports
    .map(([from, to]): Import => [posix.dirname(from), posix.dirname(to)])
    .filter(([from, to]) => !inside(from, to) && !inside(to, from));
  expect(cycles(between)).toEqual([]);
});
