/*
 * Checks that reading, replacing and removing a file get over a moment in which another program
 * holds it. `hold` arranges one such refusal, and the operation after it has to wait and try
 * again. The steps build on one another: each works on the file that the one before has left.
 */
import * as fs from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { readJson } from "./readJson.ts";
import { replaceFile } from "./replaceFile.ts";
import { removeWhenFree } from "./whenFree.ts";

// The wrapped calls still do the real work, so that one refusal can be slipped in and the next try
// succeeds.
vi.mock("node:fs/promises", async (real) => {
  const module = await real<typeof fs>();
  return { ...module, readFile: vi.fn(module.readFile), rename: vi.fn(module.rename), rm: vi.fn(module.rm) };
});

let folder: string;
let path: string;

beforeEach(async () => {
  folder = await fs.mkdtemp(join(tmpdir(), "held-"));
  path = join(folder, "a.json");
  await fs.writeFile(path, "[1]");
});
afterEach(async () => {
  // This comes first, or a refusal still queued for `rm` would strike the clean-up.
  vi.resetAllMocks();
  await fs.rm(folder, { recursive: true });
});

/** Opens a file on Windows for nobody else. */
const exclusively = 0x10000000;

/** Another program has the file for a moment. Other systems than Windows know no such thing, and are made to fail. */
async function hold(call: typeof fs.readFile | typeof fs.rename | typeof fs.rm): Promise<void> {
  if (process.platform === "win32") {
    const file = await fs.open(path, fs.constants.O_RDWR | exclusively);
    // A rename or removal is tried at about 0, 100 and 300 ms, so its third try finds the file
    // free.
    setTimeout(() => void file.close(), 200);
  } else {
    vi.mocked(call).mockRejectedValueOnce(Object.assign(new Error("held"), { code: "EBUSY" }));
  }
}

test("a file that another program holds is read, replaced and removed once it is free", async () => {
  await hold(fs.readFile);
  expect(await readJson(path)).toEqual([1]);
  await hold(fs.rename);
  await replaceFile(path, "[2]");
  expect(await readJson(path)).toEqual([2]);
  await hold(fs.rm);
  await removeWhenFree(path);
  // Empty also means that the replacement has left no temporary file.
  expect(await fs.readdir(folder)).toEqual([]);
});
