/*
 * Runs the recording sink against a real temporary folder, made anew before each test and removed
 * after it. Only the clock is faked, so names taken from the time can be foretold while the file
 * work runs for real. The tests follow the order of writes, the choice of a free name, links in
 * the way, files that are dropped and a file that can't be made.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createRecordingSink, type RecordingSink } from "./sink.ts";

let folder: string;
let sink: RecordingSink;

beforeEach(() => {
  // Months count from 0, so this is 31 January, 09:05:07.042. Timers stay real, because a close in
  // the sink sets one.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 0, 31, 9, 5, 7, 42) });
  folder = mkdtempSync(join(tmpdir(), "recording-"));
  sink = createRecordingSink(async () => folder);
});
afterEach(() => rmSync(folder, { recursive: true }));

test("chunks of every kind arrive in their order, and a close waits for them", async () => {
  const path = await sink.openFile(".webm");
  // The view covers only 4 and 5; the zeros around them would show up if the sink took the whole
  // buffer.
  const view = new DataView(Uint8Array.of(0, 4, 5, 0).buffer, 1, 2);
  for (const chunk of [Buffer.of(1, 2), Uint8Array.of(3).buffer, view, [6], "text", null, []]) {
    // Not awaited, so the close itself has to wait for the queue. The text, null and the empty
    // list yield no bytes and are passed over.
    void sink.writeChunk(chunk);
  }
  expect(await sink.closeFile(true)).toBe(path);
  expect([...readFileSync(path)]).toEqual([1, 2, 3, 4, 5, 6]);
  await expect(sink.writeChunk([7])).rejects.toThrow("recording");
  expect(await sink.closeFile(true)).toBe("");
});

test("a recording that was left open is kept, and none replaces another", async () => {
  const names: string[] = [];
  // Only the exact ".webm" is let through, so all three compete for the same .mp4 name.
  for (const extension of [".mp4", ".WEBM", "/../x"]) {
    names.push(basename(await sink.openFile(extension)));
    await sink.writeChunk([1]);
  }
  await sink.closeFile(true);
  expect(names).toEqual(["20260131-0905.mp4", "20260131-0905-07.mp4", "20260131-0905-07-42.mp4"]);
  expect(readdirSync(folder)).toHaveLength(3);
});

test.skipIf(process.platform === "win32")("a recording is not written through a link", async () => {
  const names = ["20260131-0905.mp4", "20260131-0905-07.mp4", "20260131-0905-07-42.mp4"];
  writeFileSync(join(folder, "private"), "old");
  for (const [index, target] of ["private", "missing", "private"].entries()) {
    symlinkSync(target, join(folder, names[index]!));
  }
  // The three links use up the minute, the second and 42; the fourth try gives 42 + 3 - 2 = 43.
  expect(basename(await sink.openFile(".mp4"))).toBe("20260131-0905-07-43.mp4");
  await sink.writeChunk([1]);
  await sink.closeFile(true);
  expect(readFileSync(join(folder, "private"), "utf8")).toBe("old");
  expect(readdirSync(folder)).not.toContain("missing");
});

test("empty and unwanted files go", async () => {
  await sink.openFile(".mp4");
  // Opening again closes the first file, which goes although it was to be kept, as nothing was
  // written.
  await sink.openFile(".webm");
  expect(await sink.closeFile(true)).toBe("");
  await sink.openFile(".mp4");
  await sink.writeChunk([1]);
  expect(await sink.closeFile(false)).toBe("");
  expect(readdirSync(folder)).toEqual([]);
});

test("a file that can't be made fails every write", async () => {
  // ENOENT doesn't count as a taken name, so the search ends and the failed handle rejects each
  // write.
  sink = createRecordingSink(async () => join(folder, "gone"));
  await sink.openFile(".mp4");
  await expect(sink.writeChunk([1])).rejects.toThrow("ENOENT");
  await expect(sink.writeChunk([2])).rejects.toThrow("ENOENT");
  expect(await sink.closeFile(true)).toBe("");
});
