import { beforeEach, expect, it, vi } from "vitest";
import type { NextStretch, SaveTarget, TextPart } from "../../../../shared/files.ts";
import { wait } from "../../../../shared/wait.ts";
import type { BoardDocument, Stroke } from "../../document/document.ts";
import { createDocument, createPage, replaceDocument } from "../../document/pages.ts";
import { type MessageKey, text } from "../../language.ts";
import { readQuillet, writeQuillet } from "../../storage/boardFile/index.ts";
import { createKeeper, type Keeper, titleOfLoss } from "../../storage/keeper.ts";
import { ask } from "../../ui/prompt.ts";
import { pleaseWait } from "../../ui/waitCard.ts";
import { createFileActions, type FileActions } from "./fileActions.ts";
import { offerSession } from "./sessionOffer.ts";

vi.mock("../../ui/prompt.ts", () => ({ ask: vi.fn() }));
vi.mock("../../ui/waitCard.ts", () => ({ pleaseWait: vi.fn() }));
vi.mock("../../export/pdf.ts", () => ({ pagesToPdf: async () => new Uint8Array([1]) }));

const size = { width: 1280, height: 720 };
const canvas = {
  classList: { contains: () => false },
  getBoundingClientRect: () => size,
} as unknown as HTMLCanvasElement;

/** What the host keeps between two starts of the page. */
let stored: { currentIndex: number; json: string } | null;
/** A broken session that the host has kept. */
let aside: typeof stored;
const parts = new Map<string, string>();
let doc: BoardDocument;
let drawing: Stroke | undefined;
/** Nobody can draw. */
let held = false;
let files: FileActions;
let keeper: Keeper;
const beforeExit = vi.fn<() => Promise<boolean>[]>();
/** A file as the host hands it over. */
function inStretches(text: string): NextStretch {
  let rest = new TextEncoder().encode(text);
  return async () => {
    const next = rest.subarray(0, 100);
    rest = rest.subarray(100);
    return next;
  };
}
let sessionNext = inStretches("");
const api = {
  pickSave: vi.fn<(currentFile: string) => Promise<SaveTarget | null>>(),
  writeSave: vi.fn<(path: string, data: string | Uint8Array) => Promise<void>>(),
  cancelSave: vi.fn(async () => {}),
  writeParts: vi.fn<(path: string, keys: readonly string[]) => Promise<void>>(),
  openBoard: vi.fn(),
  openedNext: vi.fn<NextStretch>(),
  boardParts: vi.fn<(more: readonly TextPart[]) => Promise<void>>(),
  sessionSave: vi.fn<(currentIndex: number, keys: readonly string[]) => Promise<void>>(),
  sessionExists: async () => stored !== null,
  sessionLoad: vi.fn<() => Promise<boolean>>(),
  sessionNext: () => sessionNext(),
  sessionSetAside: vi.fn<() => Promise<void>>(),
  sessionDelete: async () => {
    stored = null;
  },
  holdExit: vi.fn(),
  onExitRequested: () => () => {},
  quit: vi.fn(),
};

/** What is written once the page is told that it is leaving comes too late. */
const leaving = vi.fn<(on: boolean) => void>();

const strokeAt = (x: number): Stroke => ({
  color: "#ffffff",
  size: 2,
  kind: "pen",
  pointer: "pen",
  points: [{ x, y: 100, pressure: 0.5 }],
});
const pagesOf = (...inks: number[][]) =>
  inks.map((xs) => ({ ...createPage(), strokes: xs.map((x) => strokeAt(x)) }));
const inkOf = ({ pages }: BoardDocument) =>
  pages.map(({ strokes }) => strokes.map(({ points }) => points[0]!.x));
const fileOf = (...inks: number[][]) => writeQuillet({ pageIndex: 0, pages: pagesOf(...inks) }, 1280, 720);

/** The questions and notices so far, each answered by the next of the given ids. */
function answer(...ids: string[]): string[] {
  const asked: string[] = [];
  vi.mocked(ask).mockImplementation(async ({ title, choices }) => {
    asked.push(title);
    return ids.shift() ?? choices[0]!.id;
  });
  return asked;
}

async function loadSession(): Promise<boolean> {
  sessionNext = inStretches(JSON.stringify(stored));
  return stored !== null;
}

function startPage(): void {
  doc = createDocument();
  files = createFileActions({
    api,
    doc,
    canvas,
    color: () => "#1b3a2d",
    grid: () => "none",
    closeChrome() {},
    drawing: () => drawing !== undefined,
    leaving(on) {
      held = on;
      if (on && drawing) doc.pages[0]!.strokes.push(drawing);
      if (on) drawing = undefined;
    },
    withoutArrivals: (work) => work(),
    beforeLongJob: () => keeper.keepNow(),
    handOver: (...text) => keeper.handOver(...text),
    importPdf: async () => {},
    replaceWith: (next) => replaceDocument(doc, next),
  });
  keeper = createKeeper({
    api,
    canvas,
    pageCap: 100,
    work: () => doc,
    beforeExit,
    writes: files.writes,
    leaving,
    mayLoseWork: (late) => files.mayDropWork(titleOfLoss(late), { saved: late?.saved, beside: "works" }),
  });
  keeper.noteCanvas();
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.resetAllMocks();
  stored = aside = null;
  api.cancelSave.mockResolvedValue();
  beforeExit.mockReturnValue([]);
  api.sessionSetAside.mockImplementation(async () => {
    [stored, aside] = [null, stored];
  });
  api.sessionLoad.mockImplementation(loadSession);
  parts.clear();
  api.boardParts.mockImplementation(async (more) => {
    for (const [key, text] of more) parts.set(key, text);
  });
  api.sessionSave.mockImplementation(async (currentIndex, keys) => {
    stored = { currentIndex, json: keys.map((key) => parts.get(key)).join("") };
  });
  startPage();
});

const offer = () => offerSession(keeper, files);
const storedInk = () => inkOf(readQuillet(stored!.json, 1280, 720)!.document);

/** Whether the program ends. */
async function exit(): Promise<boolean> {
  api.quit.mockClear();
  await keeper.exit();
  return api.quit.mock.calls.length === 1;
}

async function exitAndStart(): Promise<void> {
  expect(await exit()).toBe(true);
  startPage();
}

it("offers the work of the last session until somebody declines it", async () => {
  Object.assign(doc, { pageIndex: 1, pages: pagesOf([10], [20, 30], []) });
  await exitAndStart();
  answer("yes");
  await offer();
  expect(inkOf(doc)).toEqual([[10], [20, 30], []]);
  expect(doc.pageIndex).toBe(1);
  await exitAndStart();
  answer("no");
  await offer();
  expect(inkOf(doc)).toEqual([[]]);
  await exitAndStart();
  const asked = answer();
  await offer();
  expect(asked).toEqual([]);
});

it("asks about ink that came before the answer, and goes back to the offer", async () => {
  stored = { currentIndex: 0, json: fileOf([10]) };
  doc.pages = pagesOf([99]);
  const asked = answer("yes", "cancel", "yes", "discard");
  await offer();
  expect(asked).toHaveLength(4);
  expect(inkOf(doc)).toEqual([[10]]);
});

it("loses no more than half a minute when the program dies", async () => {
  await offer();
  doc.pages = pagesOf([10], [20]);
  await vi.advanceTimersByTimeAsync(31_000);
  api.boardParts.mockClear();
  doc.pages[0]!.strokes.push(...Array.from({ length: 25 }, () => strokeAt(11)));
  await vi.advanceTimersByTimeAsync(90_000);
  // Only what changed goes to the host, and only once: two parts of the first page.
  expect(api.boardParts.mock.calls.flat(2)).toHaveLength(2);
  expect(api.sessionSave).toHaveBeenCalledTimes(2);
  startPage();
  answer("yes");
  await offer();
  expect(inkOf(doc)).toEqual([[10, ...Array(25).fill(11)], [20]]);
});

it("stores the work again when its file has gone", async () => {
  await offer();
  doc.pages = pagesOf([10]);
  await keeper.keepNow();
  stored = null;
  await exit();
  expect(storedInk()).toEqual([[10]]);
});

it.each([
  { choice: "yes", shown: [[10], [20]] },
  { choice: "no", shown: [[99]] },
])("loses neither session when the program dies before or after the answer: $choice", async (answered) => {
  const { choice, shown } = answered;
  stored = { currentIndex: 0, json: fileOf([10], [20]) };
  let decide = (_choice: string) => {};
  vi.mocked(ask).mockReturnValueOnce(new Promise((resolve) => (decide = resolve)));
  void offer();
  doc.pages = pagesOf([98]);
  await vi.advanceTimersByTimeAsync(31_000);
  doc.pages = pagesOf([99]);
  await vi.advanceTimersByTimeAsync(31_000);
  expect(storedInk()).toEqual([[10], [20], [99]]);
  answer("discard");
  decide(choice);
  await vi.advanceTimersByTimeAsync(0);
  expect(inkOf(doc)).toEqual(shown);
  expect(storedInk()).toEqual([[10], [20], [99]]);
  await vi.advanceTimersByTimeAsync(31_000);
  expect(storedInk()).toEqual(shown);
});

it("keeps a session that nobody has decided about, also beside new ink", async () => {
  stored = { currentIndex: 0, json: fileOf([10], [20]) };
  await exitAndStart();
  doc.pages = pagesOf([99]);
  await exitAndStart();
  answer("yes");
  await offer();
  expect(inkOf(doc)).toEqual([[10], [20], [99]]);
  expect(doc.pageIndex).toBe(2);
});

it("leaves a line to whoever draws it while the lesson is saved, and takes none that the file lacks before another lesson comes", async () => {
  const written: [ink: number[][], held: boolean][] = [];
  api.pickSave.mockResolvedValue({ path: "lesson.quillet", format: "quillet" });
  api.writeParts.mockImplementation(async (_, keys) => {
    const text = keys.map((key) => parts.get(key)).join("");
    written.push([inkOf(readQuillet(text, 1280, 720)!.document), held]);
  });
  drawing = strokeAt(99);
  answer();
  await files.save();
  expect(drawing).toBeDefined();

  api.openBoard.mockResolvedValue({ kind: "board", path: "other.quillet" });
  api.openedNext.mockImplementation(inStretches(fileOf([10])));
  const asked = answer("save");
  await files.open();
  expect(asked).toEqual([text("dialog.open_file_title")]);
  expect(written).toEqual([
    [[[]], false],
    [[[99]], true],
  ]);
  expect(held).toBe(false);
  expect(inkOf(doc)).toEqual([[10]]);
});

it("does not write over a session that could not be read, and reads it again", async () => {
  stored = { currentIndex: 0, json: fileOf([10]) };
  api.sessionLoad.mockRejectedValueOnce(new Error("busy"));
  vi.mocked(ask).mockReturnValueOnce(new Promise(() => {}));
  void offer();
  doc.pages = pagesOf([99]);
  await vi.advanceTimersByTimeAsync(31_000);
  expect(storedInk()).toEqual([[10]]);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(storedInk()).toEqual([[10], [99]]);
  doc.pages = pagesOf([]);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(storedInk()).toEqual([[10]]);
});

it.each(["yes", "no"])("never writes over a broken session: %s", async (choice) => {
  const broken = { currentIndex: 0, json: fileOf([10]).slice(0, -9) };
  stored = broken;
  api.sessionSetAside.mockRejectedValueOnce(new Error("busy"));
  let decide = (_choice: string) => {};
  vi.mocked(ask).mockReturnValueOnce(new Promise((resolve) => (decide = resolve)));
  void offer();
  doc.pages = pagesOf([99]);
  await vi.advanceTimersByTimeAsync(31_000);
  expect([stored, aside]).toEqual([broken, null]);
  await vi.advanceTimersByTimeAsync(30_000);
  expect([storedInk(), aside]).toEqual([[[99]], broken]);
  const asked = answer();
  decide(choice);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(asked).toEqual(choice === "yes" ? [text("message.open_fail")] : []);
  expect([inkOf(doc), storedInk(), aside]).toEqual([[[99]], [[99]], broken]);
});

it("asks once about a session that can't be read, and keeps it for the next start", async () => {
  stored = { currentIndex: 0, json: fileOf([10]) };
  api.sessionLoad.mockRejectedValue(new Error("no rights"));
  const asked = answer("yes", "ok", "no");
  await offer();
  expect(asked).toEqual([text("meeting.session.load_title"), text("message.open_fail")]);
  await exitAndStart();
  api.sessionLoad.mockImplementation(loadSession);
  answer("yes");
  await offer();
  expect(inkOf(doc)).toEqual([[10]]);
});

it("asks about ink that is written while the last session loads", async () => {
  stored = { currentIndex: 0, json: fileOf([10]) };
  api.sessionLoad.mockImplementationOnce(async () => {
    doc.pages = pagesOf([99]);
    return loadSession();
  });
  const asked = answer("yes", "cancel", "no");
  await offer();
  expect(asked).toHaveLength(3);
  expect(inkOf(doc)).toEqual([[99]]);
});

it.each([
  { name: "a blank page makes room", first: [], end: [[99], [500]] },
  { name: "today's ink joins the last page", first: [7], end: [[98], [99, 500]] },
])("keeps a full session and new ink within 100 pages: $name", async ({ first, end }) => {
  stored = { currentIndex: 0, json: fileOf(first, ...Array.from({ length: 99 }, (_, index) => [index + 1])) };
  doc.pages = pagesOf([500]);
  await exitAndStart();
  answer("yes");
  await offer();
  expect(doc.pages).toHaveLength(100);
  expect(inkOf(doc).slice(-2)).toEqual(end);
  expect(doc.pageIndex).toBe(99);
});

it("keeps what both sessions have on the second board", async () => {
  const subBoard = (x: number) => ({ pageIndex: 0, width: 600, height: 400, pages: [[strokeAt(x)]] });
  doc.subBoard = subBoard(10);
  await exitAndStart();
  doc.subBoard = subBoard(99);
  await exitAndStart();
  answer("yes");
  await offer();
  expect(doc.subBoard?.pages.map(([stroke]) => stroke?.points[0]?.x)).toEqual([10, 99]);
});

/** What is on the screen, by its text, until somebody or the page itself answers it. */
function openPrompts() {
  const open = new Map<string, (id: string) => void>();
  vi.mocked(ask).mockImplementation(
    ({ body, bind }) =>
      new Promise((resolve) => {
        const finish = (id: string) => {
          open.delete(body);
          resolve(id);
        };
        open.set(body, finish);
        bind?.(finish);
      }),
  );
  return {
    texts: () => [...open.keys()],
    async answer(body: MessageKey, id: string): Promise<void> {
      open.get(text(body))!(id);
      await vi.advanceTimersByTimeAsync(0);
    },
  };
}

/** Saves to a drive that ends the write after so many seconds. */
async function saveSlowly(seconds: number, fails = false): Promise<void> {
  api.pickSave.mockResolvedValue({ path: "stick.quillet", format: "quillet" });
  api.writeParts.mockReturnValueOnce(
    new Promise((resolve, reject) => setTimeout(fails ? reject : resolve, 1000 * seconds)),
  );
  void files.save();
  await vi.advanceTimersByTimeAsync(0);
}

const unsaved = text("dialog.unsaved_prompt");

it.each([
  { name: "is written, however slowly", fails: false, told: "message.save_success" },
  { name: "has failed and somebody knows", fails: true, told: "message.save_fail_title" },
] as const)("holds the exit until a file $name, and stores the work meanwhile", async ({ fails, told }) => {
  const prompts = openPrompts();
  doc.pages = pagesOf([10]);
  await saveSlowly(600, fails);
  void keeper.exit();
  expect(pleaseWait).toHaveBeenCalledWith(true);
  // Somebody presses again.
  void keeper.exit();
  await vi.advanceTimersByTimeAsync(20_000);
  // A computer that shuts down waits for no file, and somebody writes on.
  doc.pages = pagesOf([10, 15]);
  await vi.advanceTimersByTimeAsync(2000);
  expect(storedInk()).toEqual([[10, 15]]);
  await vi.advanceTimersByTimeAsync(37_999);
  expect(prompts.texts()).toEqual([]);
  await vi.advanceTimersByTimeAsync(540_000);
  expect(prompts.texts()).toEqual([unsaved]);
  expect(api.quit).not.toHaveBeenCalled();
  doc.pages = pagesOf([10, 20]);
  await vi.advanceTimersByTimeAsync(1);
  // The question has gone by itself.
  expect(prompts.texts()).toEqual([text(told)]);
  expect(api.quit).toHaveBeenCalledTimes(fails ? 0 : 1);
  await prompts.answer(told, "ok");
  expect(storedInk()).toEqual([[10, 20]]);
  expect(api.quit).toHaveBeenCalledOnce();
});

it.each(["a failed save", "a recording"])(
  "ends with the file that somebody saves while the exit waits for the notice of %s",
  async (notice) => {
    const prompts = openPrompts();
    doc.pages = pagesOf([10]);
    if (notice === "a recording") beforeExit.mockReturnValueOnce([wait(5000).then(() => true)]);
    else await saveSlowly(0, true);
    await vi.advanceTimersByTimeAsync(0);
    void keeper.exit();
    await vi.advanceTimersByTimeAsync(1000);
    await saveSlowly(30);
    await vi.advanceTimersByTimeAsync(29_000);
    expect(api.quit).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1000);
    expect(api.quit).toHaveBeenCalledOnce();
    await prompts.answer("message.save_success", "ok");
  },
);

it("ends a recording too that somebody begins while the exit waits for a file", async () => {
  const prompts = openPrompts();
  await saveSlowly(30);
  void keeper.exit();
  beforeExit.mockImplementationOnce(() => [wait(5000).then(() => true)]);
  await vi.advanceTimersByTimeAsync(34_999);
  expect(api.quit).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(api.quit).toHaveBeenCalledOnce();
  await prompts.answer("message.save_success", "ok");
});

it.each([
  ["discard", true],
  ["cancel", false],
  ["save", true],
])("lets people leave after a minute without a file: %s", async (choice, leaves) => {
  const prompts = openPrompts();
  // The board has been cleared since, and the file may hold the only copy.
  await saveSlowly(600);
  void keeper.exit();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(vi.mocked(ask).mock.lastCall?.[0].title).toBe(text("message.sharing"));
  await prompts.answer("dialog.unsaved_prompt", choice);
  expect(api.quit).toHaveBeenCalledTimes(leaves ? 1 : 0);
  expect(leaving.mock.lastCall).toEqual([leaves]);
  expect(api.holdExit.mock.calls).toEqual([[true], [false]]);
});

it.each([
  ["discard", true],
  ["cancel", false],
])("asks again when the work is saved to a drive that hangs: %s", async (choice, leaves) => {
  const prompts = openPrompts();
  doc.pages = pagesOf([10]);
  api.sessionSave.mockRejectedValue(new Error("disk full"));
  api.pickSave.mockResolvedValue({ path: "stick.quillet", format: "quillet" });
  api.writeParts.mockReturnValueOnce(new Promise(() => {}));
  void keeper.exit();
  await vi.advanceTimersByTimeAsync(0);
  await prompts.answer("dialog.unsaved_prompt", "save");
  expect(held).toBe(true);
  await vi.advanceTimersByTimeAsync(60_000);
  await prompts.answer("dialog.unsaved_prompt", choice);
  expect([api.quit.mock.calls.length, held]).toEqual([leaves ? 1 : 0, false]);
});

it("lets nobody write before another file is open, and everybody then, however long the old work takes", async () => {
  const prompts = openPrompts();
  doc.pages = pagesOf([99]);
  api.openBoard.mockResolvedValue({ kind: "board", path: "new.quillet" });
  api.openedNext.mockImplementation(inStretches(fileOf([10])));
  api.pickSave
    .mockResolvedValue(null)
    .mockResolvedValueOnce({ path: "stick.quillet", format: "quillet" })
    .mockResolvedValueOnce({ path: "stick.quillet", format: "quillet" });
  api.writeParts.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 70_000)));
  void files.open();
  await vi.advanceTimersByTimeAsync(0);
  await prompts.answer("dialog.unsaved_prompt", "save");
  await vi.advanceTimersByTimeAsync(60_000);
  await prompts.answer("dialog.unsaved_prompt", "save");
  // The first file is there, and the second on its way.
  await vi.advanceTimersByTimeAsync(20_000);
  expect([inkOf(doc), held]).toEqual([[[99]], true]);
  await vi.advanceTimersByTimeAsync(40_000);
  await prompts.answer("dialog.unsaved_prompt", "discard");
  expect([inkOf(doc), held]).toEqual([[[10]], false]);
  // Or the new lesson would be saved over the old one.
  await vi.advanceTimersByTimeAsync(60_000);
  await files.save();
  expect(api.pickSave.mock.lastCall?.[0]).toBe("new.quillet");
});

it.each([false, true])(
  "has whoever saves again wait while a file is written, and no longer: fails %s",
  async (fails) => {
    const prompts = openPrompts();
    await saveSlowly(3, fails);
    void files.save();
    void files.open();
    expect(vi.mocked(pleaseWait).mock.lastCall).toEqual([true, "file-wait"]);
    await vi.advanceTimersByTimeAsync(3000);
    expect(vi.mocked(pleaseWait).mock.lastCall).toEqual([false, "file-wait"]);
    vi.mocked(pleaseWait).mockClear();
    expect(prompts.texts()).toEqual([text(fails ? "message.save_fail_title" : "message.save_success")]);
    // The notice of a failure keeps nobody from trying again, and goes then.
    void files.save();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(prompts.texts()).toEqual([text("message.save_success")]);
    await prompts.answer("message.save_success", "ok");
    expect(pleaseWait).not.toHaveBeenCalled();
    expect(api.pickSave).toHaveBeenCalledTimes(fails ? 2 : 1);
  },
);

it.each([
  ["cancel", false],
  ["discard", true],
])("does not leave without a word when the work cannot be stored: %s", async (choice, leaves) => {
  doc.pages = pagesOf([10]);
  api.sessionSave.mockRejectedValue(new Error("disk full"));
  const asked: unknown[] = [];
  vi.mocked(ask).mockImplementation(async ({ title, beside }) => {
    asked.push([title, beside, held]);
    return choice;
  });
  expect(await exit()).toBe(leaves);
  // People write on until it is answered.
  expect(asked).toEqual([[text("message.save_fail_title"), "works", false]]);
  expect(api.holdExit.mock.calls).toEqual([[true], [false]]);
  expect(leaving.mock.lastCall).toEqual([leaves]);
});

it.each([
  { choice: "cancel", saved: null, opens: false },
  { choice: "discard", saved: null, opens: true },
  { choice: "save", saved: null, opens: false },
  { choice: "save", saved: "old.quillet", opens: true },
])("opens a file over other work: $choice, saved as $saved", async ({ choice, saved, opens }) => {
  doc.pages = pagesOf([99]);
  api.openBoard.mockResolvedValue({ kind: "board", path: "new.quillet" });
  api.openedNext.mockImplementation(inStretches(fileOf([10])));
  api.pickSave.mockResolvedValue(saved ? { path: saved, format: "quillet" } : null);
  answer(choice);
  await files.open();
  expect(inkOf(doc)).toEqual([[opens ? 10 : 99]]);
  expect(api.writeParts).toHaveBeenCalledTimes(saved ? 1 : 0);
});

it("leaves the board alone when a file cannot be read", async () => {
  doc.pages = pagesOf([99]);
  api.openBoard.mockResolvedValue({ kind: "board", path: "new.quillet" });
  api.openedNext.mockImplementation(inStretches("{"));
  const asked = answer("discard");
  await files.open();
  expect(inkOf(doc)).toEqual([[99]]);
  expect(asked).toEqual([text("dialog.open_file_title"), text("message.open_fail")]);
});

it("proposes the last board file, and gives back what it could not write", async () => {
  answer();
  const saveAs = async (path: string, format: SaveTarget["format"]) => {
    api.pickSave.mockResolvedValueOnce({ path, format });
    await files.save();
    return api.pickSave.mock.lastCall?.[0];
  };
  expect(await saveAs("lesson.quillet", "quillet")).toBe("");
  expect(await saveAs("lesson.pdf", "pdf")).toBe("lesson.quillet");
  expect(api.cancelSave).not.toHaveBeenCalled();
  api.writeParts.mockRejectedValue(new Error("disk full"));
  await saveAs("other.quillet", "quillet");
  expect(api.cancelSave).toHaveBeenCalledOnce();
  expect(await saveAs("lesson.pdf", "pdf")).toBe("lesson.quillet");
});
