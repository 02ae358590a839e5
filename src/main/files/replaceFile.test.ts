import { EventEmitter, once } from "node:events";
import * as fs from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createShareFolder } from "../config/sharePlaces.ts";
import { dropUnfinished, replaceFile, sweepOwnFolder } from "./replaceFile.ts";

vi.mock("node:fs/promises", async (real) => {
  const module = await real<typeof fs>();
  return { ...module, mkdir: vi.fn(module.mkdir), open: vi.fn(module.open), rename: vi.fn(module.rename) };
});

let folder: string;
const at = (name: string) => join(folder, name);
const read = (name: string) => fs.readFile(at(name), "utf8");

beforeEach(async () => {
  folder = await fs.mkdtemp(join(tmpdir(), "replace-"));
});
afterEach(async () => {
  vi.useRealTimers();
  vi.resetAllMocks();
  await fs.rm(folder, { recursive: true });
});

it("writes to the root of a drive, which Windows refuses to make", async () => {
  vi.mocked(fs.mkdir).mockRejectedValue(Object.assign(new Error("not permitted"), { code: "EPERM" }));
  await replaceFile(at("a"), "new");
  expect(await read("a")).toBe("new");
  const shareFolder = createShareFolder({ desktop: at("desktop"), documents: at("documents") });
  expect(await shareFolder.find(folder)).toBe(folder);
});

it.skipIf(process.platform === "win32")("keeps a link to the file and the file's rights", async () => {
  await fs.writeFile(at("private"), "old", { mode: 0o600 });
  await fs.symlink("private", at("link"));
  await replaceFile(at("link"), "new");
  expect(await read("private")).toBe("new");
  expect(await fs.readlink(at("link"))).toBe("private");
  expect((await fs.stat(at("private"))).mode & 0o777).toBe(0o600);
});

it("outwaits a virus scanner that holds the file", async () => {
  await fs.writeFile(at("a"), "old");
  for (const code of ["EPERM", "EBUSY", "EACCES"]) {
    vi.mocked(fs.rename).mockRejectedValueOnce(Object.assign(new Error("held"), { code }));
  }
  await replaceFile(at("a"), "new");
  expect(await read("a")).toBe("new");
});

it("refuses a read-only file", async () => {
  await fs.writeFile(at("a"), "old", { mode: 0o444 });
  await expect(replaceFile(at("a"), "new")).rejects.toThrow();
  expect(await read("a")).toBe("old");
});

it("takes the longest names, and clears away what a killed write left long ago", async () => {
  const name = `${"课".repeat(82)}.quillet`;
  const [stale, running] = [".board-0123456789abcdef.tmp", ".board-fedcba9876543210.tmp"];
  for (const left of [stale, running, "own.tmp"]) await fs.writeFile(at(left), "half");
  for (const old of [stale, "own.tmp"]) await fs.utimes(at(old), 1, 1);
  await replaceFile(at(name), "new");
  expect((await fs.readdir(folder)).sort()).toEqual([running, "own.tmp", name]);
});

it("leaves nothing behind when the program is killed or can't wait for a write any longer", async () => {
  await fs.writeFile(at(".board-0123456789abcdef.tmp"), "of the last run");
  let reachRename = () => {};
  const written = new Promise<void>((resolve) => (reachRename = resolve));
  vi.mocked(fs.rename).mockImplementationOnce(() => {
    reachRename();
    return new Promise(() => {});
  });
  void replaceFile(at("a"), "new");
  await written;
  await sweepOwnFolder(folder);
  expect(await fs.readdir(folder)).toHaveLength(1);
  dropUnfinished();
  expect(await fs.readdir(folder)).toEqual([]);
});

it("waits for a slow drive as long as it moves on, and gives up one that hangs", async () => {
  const { open } = await vi.importActual<typeof fs>("node:fs/promises");
  const drive = new EventEmitter();
  vi.mocked(fs.open).mockImplementation(async (...file) => {
    const opened = await open(...file);
    opened.datasync = () => new Promise((answer) => drive.emit("step", answer));
    return opened;
  });
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  async function step(seconds: number): Promise<void> {
    const [answer] = await once(drive, "step");
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    answer();
  }
  // On a weak network a megabyte takes many seconds.
  const large = (start: string) => [start, new Uint8Array(5 * 2 ** 20)];

  const first = replaceFile(at("a"), large("first"));
  await step(29);
  await step(29);
  await first;

  const second = expect(replaceFile(at("a"), large("second"))).rejects.toThrow("answer");
  await step(31);
  await second;
  // The drive wakes up after all.
  await expect.poll(() => fs.readdir(folder)).toEqual(["a"]);
  expect((await read("a")).slice(0, 5)).toBe("first");
});
