import * as fs from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createShareFolder } from "../config/sharePlaces.ts";
import { dropUnfinished, replaceChosenFile, replaceFile, sweepOwnFolder } from "./replaceFile.ts";
import { createSnapshotStore } from "./snapshots.ts";
import { createTextParts } from "./textParts.ts";

vi.mock("node:fs/promises", async (real) => {
  const module = await real<typeof fs>();
  const { mkdir, open, readdir, rename } = module;
  return {
    ...module,
    ...{ mkdir: vi.fn(mkdir), open: vi.fn(open), readdir: vi.fn(readdir), rename: vi.fn(rename) },
  };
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

it.skipIf(process.platform === "win32")("keeps a chosen link to a file and the file's rights", async () => {
  await fs.writeFile(at("private"), "old", { mode: 0o600 });
  await fs.symlink("private", at("link"));
  await replaceChosenFile(at("link"), "new");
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

it("keeps what was saved last, though an earlier save ends after it", async () => {
  let waits = true;
  function* slowly() {
    while (waits) yield "old";
  }
  const earlier = replaceFile(at("a"), slowly());
  await replaceFile(at("a"), "new");
  waits = false;
  await earlier;
  expect(await read("a")).toBe("new");
  expect(await fs.readdir(folder)).toEqual(["a"]);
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
  const [old, recent] = [10, 9].map((minutes) => Date.now() / 1000 - 60 * minutes);
  for (const left of [stale, "own.tmp"]) await fs.utimes(at(left), old!, old!);
  await fs.utimes(at(running), recent!, recent!);
  await replaceFile(at(name), "new");
  expect((await fs.readdir(folder)).sort()).toEqual([running, "own.tmp", name]);
});

it("removes nothing that begins to be written beside it", async () => {
  const { readdir, rename } = await vi.importActual<typeof fs>("node:fs/promises");
  let beside = Promise.resolve();
  let finish = () => {};
  vi.mocked(fs.readdir).mockImplementationOnce(async (path) => {
    await new Promise<void>((written) => {
      vi.mocked(fs.rename).mockImplementationOnce(async (...names) => {
        written();
        await new Promise<void>((resolve) => (finish = resolve));
        await rename(...names);
      });
      beside = replaceFile(at("b"), "new");
    });
    return readdir(path) as never;
  });
  await replaceFile(at("a"), "new");
  finish();
  await beside;
  expect((await fs.readdir(folder)).sort()).toEqual(["a", "b"]);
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
  await expect.poll(() => fs.readdir(folder)).toEqual([]);
});

type DriveStep = "datasync" | "close" | "rename";

/** The drive answers each step after as many seconds as are told for a file of that length in MB, or refuses it. */
async function slowDrive(answerTo: (step: DriveStep, length: number) => number | Error) {
  const { open, rename } = await vi.importActual<typeof fs>("node:fs/promises");
  const waiting: { seconds: number; answer: () => void }[] = [];

  async function run(step: DriveStep, path: string, work: () => Promise<void>): Promise<void> {
    const seconds = answerTo(step, (await fs.stat(path)).size / 2 ** 20);
    if (Number(seconds) > 0)
      await new Promise<void>((answer) => waiting.push({ seconds: Number(seconds), answer }));
    await work();
    if (seconds instanceof Error) throw seconds;
  }

  vi.mocked(fs.open).mockImplementation(async (...which) => {
    const file = await open(...which);
    for (const step of ["datasync", "close"] as const) {
      const work = file[step].bind(file);
      file[step] = () => run(step, String(which[0]), work);
    }
    return file;
  });
  vi.mocked(fs.rename).mockImplementation((from, to) => run("rename", String(from), () => rename(from, to)));
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "performance"] });
  return {
    /** How the write ended, and after how many minutes. The drive may still be at work. */
    async outcome(write: Promise<void>) {
      const began = performance.now();
      let ended = "";
      write.then(
        () => (ended = "written"),
        ({ message }) => (ended = message),
      );
      while (ended === "") {
        const [step] = waiting;
        if (step && step.seconds-- > 0) await vi.advanceTimersByTimeAsync(1000);
        else waiting.shift()?.answer();
        await new Promise((done) => setImmediate(done));
      }
      return [ended, Math.ceil((performance.now() - began) / 60_000)];
    },
    /** It answers after all, and lets the file go. */
    async wakeUp(): Promise<void> {
      for (const { answer } of waiting.splice(0)) answer();
      await expect.poll(async () => (await fs.readdir(folder)).join()).not.toContain(".tmp");
    },
  };
}

const megabytes = (count: number) => [String(count), new Uint8Array(count * 2 ** 20)];
const dead = "The drive doesn't answer";

it.each<[string, (step: DriveStep, length: number) => number, number, [string, number]]>([
  // On a weak network a megabyte takes many seconds.
  ["moves on slowly", (step) => (step === "datasync" ? 29 : 0), 5, ["written", 2]],
  ["uploads a file when it is closed", (step) => (step === "close" ? 300 : 0), 1, ["written", 5]],
  [
    "uploads the whole file at each sync",
    (step, length) => (step === "datasync" ? length : 0),
    40,
    ["written", 2],
  ],
  // It has rested for a moment before.
  [
    "hangs in the middle",
    (step, length) => (step !== "datasync" ? 0 : length > 20 ? 1e5 : length > 8 ? 2 : 0),
    40,
    [dead, 2],
  ],
  ["hangs at the end", (step) => (step === "close" ? 1e5 : 0), 1, [dead, 10]],
  ["hangs after all", (step) => (step === "rename" ? 1e5 : 0), 1, [dead, 2]],
])("writes to a drive that %s, unless it is dead", async (_name, answerTo, length, outcome) => {
  const drive = await slowDrive(answerTo);
  expect(await drive.outcome(replaceFile(at("a"), megabytes(length)))).toEqual(outcome);
  await drive.wakeUp();
});

it.each<[string, (step: DriveStep, length: number) => number, number]>([
  ["at the end", (step) => (step === "close" ? 1e5 : 0), 1],
  // It has been slow once before.
  ["in the middle", (step, length) => (step !== "datasync" ? 0 : length > 12 ? 1e5 : length > 8 ? 3 : 0), 40],
])(
  "holds an exit no longer than a minute when the session's drive hangs %s",
  async (_name, answerTo, length) => {
    const drive = await slowDrive(answerTo);
    const parts = createTextParts();
    parts.add([["page", "1".repeat(length * 2 ** 20)]]);
    const session = createSnapshotStore(at("a"), parts);
    expect(await drive.outcome(session.saveParts(0, ["page"]))).toEqual([dead, 1]);
    await drive.wakeUp();
  },
);

it.each([
  ["takes the place of the old one", async () => {}, "1"],
  ["leaves what somebody has put there since", () => fs.writeFile(at("a"), "newer"), "newer"],
])("a whole file that the drive lets go after it was given up %s", async (_name, meanwhile, left) => {
  await fs.writeFile(at("a"), "old");
  const drive = await slowDrive((step) => (step === "close" ? 1e5 : 0));
  expect(await drive.outcome(replaceFile(at("a"), ["1"]))).toEqual([dead, 10]);
  expect(await read("a")).toBe("old");
  await meanwhile();
  await drive.wakeUp();
  expect(await read("a")).toBe(left);
});

it("asks nothing more of a drive that hangs, and writes there again once it answers", async () => {
  const drive = await slowDrive((step) => (step === "datasync" ? 1e5 : 0));
  await drive.outcome(replaceFile(at("a"), "new"));
  for (const name of ["a", "b"]) await expect(replaceFile(at(name), "new")).rejects.toThrow();
  expect(fs.open).toHaveBeenCalledOnce();
  vi.mocked(fs.open).mockReset();
  await drive.wakeUp();
  await replaceFile(at("b"), "new");
  expect(await read("b")).toBe("new");
});

it("makes room on a stick that was pulled out in the middle of a save", async () => {
  const drive = await slowDrive((step) => (step === "datasync" ? 1e5 : 0));
  await drive.outcome(replaceFile(at("a"), "new"));
  vi.resetAllMocks();
  const [left] = await fs.readdir(folder);
  await fs.mkdir(at("other drive"));
  await fs.copyFile(at(left!), at(`other drive/${left}`));
  await replaceFile(at("other drive/a"), "new");
  expect(await fs.readdir(at("other drive"))).toEqual(["a"]);
  await drive.wakeUp();
});

it("leaves the old file when the drive turns out to be full at the end", async () => {
  await fs.writeFile(at("a"), "old");
  const drive = await slowDrive((step) => (step === "close" ? new Error("full") : 0));
  expect(await drive.outcome(replaceFile(at("a"), ["new"]))).toEqual(["full", 0]);
  expect([await fs.readdir(folder), await read("a")]).toEqual([["a"], "old"]);
});
