import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createBoardFiles, type FileDialogs } from "./boardFiles.ts";
import { exists } from "./folders.ts";

vi.mock("./folders.ts", async (real) => {
  const module = await real<typeof import("./folders.ts")>();
  return { ...module, exists: vi.fn(module.exists) };
});

let folder: string;
const save = vi.fn<FileDialogs["save"]>();
const open = vi.fn<FileDialogs["open"]>();

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 0, 31, 9, 5) });
  folder = await mkdtemp(join(tmpdir(), "boards-"));
  await mkdir(join(folder, "share"));
});
afterEach(async () => {
  vi.useRealTimers();
  vi.resetAllMocks();
  await rm(folder, { recursive: true });
});

const share = async () => join(folder, "share");
const createFiles = () =>
  createBoardFiles({ dialogs: { save, open }, shareDirectory: share, nearDirectory: share });

const at = (...names: string[]) => join(folder, ...names);

test("the save dialog proposes the board's own name, else the time, where files were last chosen", async () => {
  const files = createFiles();
  save.mockResolvedValue(null);
  await files.pickSave(null, at("lesson.QUILLET"), "Boards", "  ");
  expect(save).toHaveBeenLastCalledWith(null, at("lesson.QUILLET"), [
    { name: "Boards", extensions: ["quillet"] },
  ]);

  save.mockResolvedValue(at("share", "report.PDF"));
  expect(await files.pickSave(null, "", " ", " PDF ")).toEqual({
    path: at("share", "report.PDF"),
    format: "pdf",
  });
  expect(save).toHaveBeenLastCalledWith(null, at("share", "20260131-0905.quillet"), [
    { name: "Quillet", extensions: ["quillet"] },
    { name: "PDF", extensions: ["pdf"] },
  ]);

  await files.pickSave(null, at("slides.pdf"), "", "");
  expect(save.mock.lastCall?.[1]).toBe(at("share", "20260131-0905.quillet"));
});

test("a drive that never answers keeps nobody from choosing another", async () => {
  const files = createFiles();
  vi.mocked(exists).mockReturnValue(new Promise(() => {}));
  for (const name of ["a.quillet", "b.quillet"]) {
    save.mockResolvedValueOnce(at(name));
    expect((await files.pickSave(null, "", "", ""))?.path).toBe(at(name));
  }
});

test("a completed name that would replace a file nobody was asked about goes through the dialog again", async () => {
  const files = createFiles();
  await writeFile(at("notes.txt.quillet"), "old");
  save.mockResolvedValueOnce(at("notes.txt")).mockResolvedValueOnce(null);
  expect(await files.pickSave(null, "", "", "")).toBeNull();
  expect(save.mock.lastCall?.[1]).toBe(at("notes.txt.quillet"));

  save.mockResolvedValueOnce(at("notes.txt")).mockResolvedValueOnce(at("notes.txt.quillet"));
  const target = await files.pickSave(null, "", "", "");
  expect(target).toEqual({ path: at("notes.txt.quillet"), format: "quillet" });

  save.mockResolvedValueOnce(at("fresh"));
  expect((await files.pickSave(null, "", "", ""))?.path).toBe(at("fresh.quillet"));
});

test("a grant is good for one write to its own path", async () => {
  const files = createFiles();
  const path = at("lesson.quillet");
  const pick = async (chosen: string | null) => {
    save.mockResolvedValueOnce(chosen);
    await files.pickSave(null, "", "", "PDF");
  };
  for (const ungranted of [path, undefined as unknown as string]) {
    await expect(files.writeSave(ungranted, "text")).rejects.toThrow("path");
  }

  await pick(path);
  await expect(files.writeSave(at("other.quillet"), "text")).rejects.toThrow("path");
  await files.writeSave(path, "text");
  expect(await readFile(path, "utf8")).toBe("text");
  await expect(files.writeSave(path, "text")).rejects.toThrow("path");

  await pick(path);
  await expect(files.writeSave(path, new Uint8Array([1]))).rejects.toThrow("empty");
  await expect(files.writeSave(path, "text")).rejects.toThrow("path");
  for (const revoke of [files.cancelSave, () => pick(null)]) {
    await pick(path);
    await revoke();
    await expect(files.writeSave(path, "text")).rejects.toThrow("path");
  }

  await pick(at("a.pdf"));
  await expect(files.writeSave(at("a.pdf"), new Uint8Array())).rejects.toThrow("empty");
  await pick(path);
  await files.writeSave(path, "");
  expect(await readFile(path, "utf8")).toBe("");
});

test.each(["", ".pdf"])(
  "a name too long for the system is shortened before its ending (%s)",
  async (typed) => {
    const files = createFiles();
    save.mockResolvedValueOnce(at("板".repeat(100) + typed));
    const { path } = (await files.pickSave(null, "", "", "PDF"))!;
    await files.writeSave(path, typed ? Buffer.from("text") : "text");
    expect(path).toMatch(typed ? /板{80,}\.pdf$/ : /板{80,}\.quillet$/);
  },
);

test("boards open as text and PDFs as bytes", async () => {
  const files = createFiles();
  await writeFile(at("lesson.quillet"), "{ä}");
  await writeFile(at("slides.PDF"), new Uint8Array([1, 2]));
  open.mockResolvedValueOnce(at("lesson.quillet"));
  expect(await files.openBoard(null, "", "", "", "   ")).toEqual({
    path: at("lesson.quillet"),
    kind: "board",
  });
  expect(Buffer.from(await files.openedNext()).toString()).toBe("{ä}");
  expect(await files.openedNext()).toHaveLength(0);
  expect(open).toHaveBeenLastCalledWith(null, at("share"), [{ name: "Quillet", extensions: ["quillet"] }]);

  open.mockResolvedValueOnce(at("slides.PDF"));
  const opened = await files.openBoard(null, "", "", "Boards", "PDF");
  expect(opened).toMatchObject({ kind: "pdf", data: Buffer.from([1, 2]) });
  expect(open).toHaveBeenLastCalledWith(null, folder, [
    { name: "All", extensions: ["quillet", "pdf"] },
    { name: "Boards", extensions: ["quillet"] },
    { name: "PDF", extensions: ["pdf"] },
  ]);

  open.mockResolvedValueOnce(null);
  expect(await files.openBoard(null, "", "", "", "")).toBeNull();
});

test("the meeting's PDF of one minute replaces the one before", async () => {
  const files = createFiles();
  await expect(files.saveMeetingPdf(new Uint8Array())).rejects.toThrow("empty");
  await Promise.all([1, 1, 1].map((byte) => files.saveMeetingPdf(new Uint8Array([byte]))));
  const path = await files.saveMeetingPdf(new Uint8Array([2]));
  expect(await readdir(at("share"))).toEqual(["20260131-0905.pdf"]);
  expect(await readFile(path)).toEqual(Buffer.from([2]));
});

test.skipIf(process.platform === "win32")(
  "a link that somebody has put in the place of the meeting's PDF is replaced, and its file stays",
  async () => {
    await writeFile(at("private"), "old");
    await symlink(at("private"), at("share", "20260131-0905.pdf"));
    const path = await createFiles().saveMeetingPdf(new Uint8Array([2]));
    expect(await readFile(path)).toEqual(Buffer.from([2]));
    expect(await readFile(at("private"), "utf8")).toBe("old");
  },
);
