import { existsSync } from "node:fs";
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ensureFolder, soon } from "../files/folders.ts";
import { createConfigStore } from "./store.ts";

vi.mock("../files/folders.ts", async (real) => {
  const module = await real<typeof import("../files/folders.ts")>();
  // However busy the machine is, its own folders answer soon.
  return { ...module, ensureFolder: vi.fn(module.ensureFolder), soon: vi.fn((answer) => answer) };
});

let folder: string;
let file: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "config-"));
  file = join(folder, "config.json");
});
afterEach(async () => {
  vi.resetAllMocks();
  await rm(folder, { recursive: true });
});

function open() {
  const applied = vi.fn();
  const applyRunAtStartup = vi.fn();
  const folders = { desktop: join(folder, "Desktop"), documents: join(folder, "Documents") };
  return {
    applied,
    applyRunAtStartup,
    store: createConfigStore({ file, folders, applyRunAtStartup, onApplied: applied }),
  };
}

const stored = async () => JSON.parse(await readFile(file, "utf8"));

test("the first start writes the standard settings and makes the share folder", async () => {
  const { store, applied } = open();
  const config = await store.load();
  expect(Object.keys(await stored())).toHaveLength(38);
  expect(config.shareFolder).toBe(join(folder, "Desktop", "UserFile"));
  expect(existsSync(config.shareFolder)).toBe(true);
  expect(applied).toHaveBeenCalledExactlyOnceWith(config);
});

test("settings last, with the keys of another version behind them", async () => {
  await writeFile(file, `\uFEFF${JSON.stringify({ Later: { a: [1] }, ConfigVersion: 1 })}`);
  const first = open();
  // The load that comes first also sees the file first.
  const [, saved] = await Promise.all([
    first.store.load(),
    first.store.save({ penSize: 4, runAtStartup: false }),
  ]);
  expect(saved.penSize).toBe(4);
  expect(first.applyRunAtStartup).toHaveBeenCalledExactlyOnceWith(false);

  expect((await open().store.load()).penSize).toBe(4);
  const text = await readFile(file, "utf8");
  expect(
    text.endsWith('"Layout2CrossProject": false,\n  "Later": {\n    "a": [\n      1\n    ]\n  }\n}'),
  ).toBe(true);
  expect((await readdir(folder)).sort()).toEqual(["Desktop", "config.json"]);
});

test.each([
  { text: '{"Language": "en", "Eras', kept: true },
  { text: "[]", kept: true },
  { text: "\0\0\0", kept: true },
  { text: "", kept: false },
])(
  "settings are saved in the place of the broken file $text, which a person can still mend",
  async (broken) => {
    await writeFile(file, broken.text);
    const { store } = open();
    expect((await store.load()).language).toBe("zh");
    expect((await store.save({ language: "en" })).language).toBe("en");
    expect(await stored()).toMatchObject({ Language: "en", ConfigVersion: 1 });

    // One that is damaged while the program runs costs nothing.
    await writeFile(file, broken.text);
    expect((await store.load()).language).toBe("en");
    expect(await stored()).toMatchObject({ Language: "en" });
    const aside = join(folder, "config-damaged.json");
    expect(existsSync(aside) && (await readFile(aside, "utf8"))).toBe(broken.kept && broken.text);
  },
);

test("a change is answered as saved only when it is on the disk, and a file that can't be read stays", async () => {
  // A folder stands in for a file that another program holds.
  await mkdir(file);
  const { store } = open();
  expect((await store.load()).language).toBe("zh");
  await expect(store.save({ language: "en" })).rejects.toThrow();
  await expect(store.chooseAiPortal({ key: "chatgpt", name: null, url: "" })).rejects.toThrow();

  await rm(file, { recursive: true });
  await writeFile(file, '{"EraserRadius": 50}');
  expect(await store.save({ language: "en" })).toMatchObject({ language: "en", eraserRadius: 50 });
  expect(await stored()).toMatchObject({ Language: "en", EraserRadius: 50 });
});

test("a share folder that can't be made gives way to the one on the desktop, then to the documents", async () => {
  await writeFile(join(folder, "taken"), "");
  const { store } = open();
  await store.load();
  const config = await store.save({ shareFolder: join(folder, "taken", "inside") });
  expect(config.shareFolder).toBe(join(folder, "Desktop", "UserFile"));
  // It is taken up again when it can be, unless somebody has chosen the other one.
  await store.save({ language: "en" });
  await rm(join(folder, "taken"));
  expect((await store.load()).shareFolder).toBe(join(folder, "taken", "inside"));
  await store.save({ shareFolder: config.shareFolder });
  expect((await store.load()).shareFolder).toBe(config.shareFolder);
  for (const part of ["inside", "C:inside", "\\inside"]) {
    expect((await store.save({ shareFolder: part })).shareFolder).toBe(config.shareFolder);
  }
  await rm(join(folder, "Desktop"), { recursive: true });
  await writeFile(join(folder, "Desktop"), "");
  expect(await store.shareDirectory()).toBe(join(folder, "Documents"));
});

test("a share folder on a server that doesn't answer holds up neither start, settings nor dialogs", async () => {
  const server = join(folder, "server");
  await writeFile(file, JSON.stringify({ ConfigVersion: 1, ShareFolderPath: server }));
  const { store } = open();
  let giveUp = () => {};
  vi.mocked(soon).mockResolvedValue(undefined);
  vi.mocked(ensureFolder).mockReturnValueOnce(
    new Promise((_, reject) => {
      giveUp = () => reject(new Error("no such server"));
    }),
  );
  expect((await store.load()).shareFolder).toBe(server);
  await Promise.all([store.save({ penSize: 6 }), store.save({ language: "en" })]);
  expect(await stored()).toMatchObject({ MainPenWidth: 6, Language: "en", ShareFolderPath: server });
  expect(await store.nearDirectory()).toBe(join(folder, "Documents"));
  expect(vi.mocked(ensureFolder).mock.calls.filter(([asked]) => asked === server)).toHaveLength(1);

  const found = store.shareDirectory();
  giveUp();
  expect(await found).toBe(join(folder, "Desktop", "UserFile"));
});
