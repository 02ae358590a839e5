/*
 * Runs the snapshot store and the meeting set-up against real files, in a temporary folder that is
 * new for each test. The folder `data` doesn't exist at the start: a first save has to make it,
 * and a test that puts something there by hand makes it itself. Board text goes into the text
 * parts first and is then saved by its keys; it is read back with `load` and then `next`, until
 * that gives nothing.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createMeetingSetup } from "./meetingSetup.ts";
import { createSnapshotStore } from "./snapshots.ts";
import { createTextParts } from "./textParts.ts";

let folder: string;
let path: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "stores-"));
  path = join(folder, "data", "store.json");
});
afterEach(async () => {
  vi.restoreAllMocks();
  await rm(folder, { recursive: true });
});

test("a snapshot keeps the page and the board's text only", async () => {
  const parts = createTextParts();
  const store = createSnapshotStore(path, parts);
  expect(await store.load()).toBe(false);
  // The page is cut to a whole number and is at least 0: 2.7 becomes 2, -3 becomes 0, and NaN
  // isn't finite, so it becomes 0 as well.
  for (const [currentIndex, kept] of [
    [2.7, 2],
    [-3, 0],
    [Number.NaN, 0],
  ] as const) {
    parts.add([["all", "{}"]]);
    await store.saveParts(currentIndex, ["all"]);
    expect(await readFile(path, "utf8")).toBe(`{"currentIndex":${kept},"json":"{}"}`);
  }
  // An empty text ends the save before anything is written, so page 1 doesn't arrive and the 0
  // from the NaN round stays.
  parts.add([["empty", ""]]);
  await store.saveParts(1, ["empty"]);
  expect(await readFile(path, "utf8")).toBe('{"currentIndex":0,"json":"{}"}');
  expect(await store.load()).toBe(true);
  expect(Buffer.from(await store.next()).toString()).toBe('{"currentIndex":0,"json":"{}"}');
  // Reading nothing closes the file as well, so one more call would fail until the next `load`.
  expect(await store.next()).toHaveLength(0);
  await Promise.all([store.delete(), store.delete()]);
  expect(await store.load()).toBe(false);
});

test("a snapshot is put together from parts, of which later ones replace earlier ones", async () => {
  const parts = createTextParts();
  const store = createSnapshotStore(path, parts);
  parts.add([
    ["start", '{"a'],
    ["end", '": "中\\n😀"}'],
    ["gone", "of a longer text"],
    ["middle", '"'],
    ["middle", "b"],
  ]);
  await store.saveParts(3, ["start", "middle", "end"]);
  expect(JSON.parse(await readFile(path, "utf8"))).toEqual({ currentIndex: 3, json: '{"ab": "中\\n😀"}' });
  // The save before took three keys and forgot the others, so "gone" is missing now and nothing is
  // written.
  await expect(store.saveParts(3, ["start", "gone"])).rejects.toThrow("part");
});

test("a broken snapshot is kept beside the next one, in the place of an earlier one", async () => {
  const parts = createTextParts();
  parts.add([["all", "{}"]]);
  const store = createSnapshotStore(path, parts);
  // "first" moves aside, "second" then takes its place there, and the empty file isn't moved at
  // all, so only that one still exists afterwards.
  for (const broken of ["first", "second", ""]) {
    await store.saveParts(0, ["all"]);
    await writeFile(path, broken);
    expect(await store.load()).toBe(true);
    await store.setAside();
    expect(await store.exists()).toBe(broken === "");
  }
  expect(await readdir(join(folder, "data"))).toEqual(["store-damaged.json", "store.json"]);
  expect(await readFile(join(folder, "data", "store-damaged.json"), "utf8")).toBe("second");
});

test("a snapshot that can't be read now doesn't count as none", async () => {
  await mkdir(path, { recursive: true });
  const store = createSnapshotStore(path, createTextParts());
  // Depending on the system a folder fails when it is opened or only when it is read, so both
  // steps stand in one chain.
  await expect(store.load().then(store.next)).rejects.toThrow();
});

test.runIf(process.platform === "linux")("a snapshot ends where its drive has a bad spot", async () => {
  await mkdir(join(folder, "data"));
  // Reading this at its start fails as such a drive does.
  await symlink("/proc/self/mem", path);
  const store = createSnapshotStore(path, createTextParts());
  expect(await store.load()).toBe(true);
  // EIO counts as the end of the text; `next` passes other errors on.
  expect(await store.next()).toHaveLength(0);
});

test("the preview width is kept in its range beside keys of other versions", async () => {
  await mkdir(join(folder, "data"));
  await writeFile(path, '\uFEFF{"PagePreviewWidth": 300, "Other": [1]}');
  const setup = createMeetingSetup(path);
  expect(await setup.previewWidth()).toBe(300);
  // 1000 comes down to 480, NaN changes nothing, and 0 goes up to 280.
  await setup.savePreviewWidth(1000);
  expect(JSON.parse(await readFile(path, "utf8"))).toEqual({ PagePreviewWidth: 480, Other: [1] });
  await setup.savePreviewWidth(Number.NaN);
  expect(await setup.previewWidth()).toBe(480);
  await setup.savePreviewWidth(0);
  expect(await createMeetingSetup(path).previewWidth()).toBe(280);
});

test("a set-up file that can't be read now is not written over", async () => {
  // A folder stands in for a file that another program holds.
  await mkdir(path, { recursive: true });
  const setup = createMeetingSetup(path);
  await setup.savePreviewWidth(400);
  expect(await setup.previewWidth()).toBe(280);
  await rm(path, { recursive: true });
  await writeFile(path, '{"PagePreviewWidth": 350}');
  // 350 shows that neither the refused 400 nor the 280 from before was held on to.
  expect(await setup.previewWidth()).toBe(350);
});
