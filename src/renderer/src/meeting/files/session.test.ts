import { expect, it, vi } from "vitest";
import { wait } from "../../../../shared/wait.ts";
import type { BoardDocument, BoardPage } from "../../document/document.ts";
import { createDocument, createPage, replaceDocument } from "../../document/pages.ts";
import { writeQuillet } from "../../storage/boardFile/index.ts";
import { createFileWrites } from "../../storage/fileWrites.ts";
import { ask } from "../../ui/prompt.ts";
import type { MeetingSurface } from "../surface.ts";
import { createMeetingSession } from "./session.ts";

vi.mock("../../ui/prompt.ts", () => ({ ask: vi.fn() }));
vi.mock("../../ui/veil.ts", () => ({ veilPage() {} }));
vi.mock("../../ui/waitCard.ts", () => ({ pleaseWait() {} }));

const canvas = { width: 1280, height: 720 };

const pageWith = (...xs: number[]): BoardPage => ({
  ...createPage(),
  strokes: xs.map((x) => ({
    ...{ color: "#000000", size: 3, kind: "pen", pointer: "pen" },
    points: [{ x, y: 100, pressure: 0.5 }],
  })),
});
const inkOf = ({ pages }: BoardDocument) =>
  pages.map(({ strokes }) => strokes.map(({ points }) => Math.round(points[0]!.x)));

type Host = Parameters<typeof createMeetingSession>[0];

function createSession(doc: BoardDocument, api: Partial<Host["api"]>, host: Partial<Host>) {
  const stage = { classList: { contains: () => false }, getBoundingClientRect: () => canvas };
  return createMeetingSession({
    api: { onExitRequested: () => () => {}, ...api } as Host["api"],
    surface: { doc, stage, size: () => canvas } as unknown as MeetingSurface,
    finishInk() {},
    saveFile: async () => true,
    writes: createFileWrites(),
    beforeExit: () => [],
    restore: (restored) => replaceDocument(doc, restored),
    beforeQuit() {},
    ...host,
  });
}

/** Starts with the pages of last time, and writes before the question, before the answer and with a pen still down. */
async function restart(last: BoardPage[], answer: "yes" | "no", [early, late, down]: number[] = []) {
  const doc = createDocument();
  const write = (x?: number) => void (x && doc.pages.at(-1)!.strokes.push(...pageWith(x).strokes));
  const json = writeQuillet({ pageIndex: 0, pages: last }, canvas.width, canvas.height);
  const stretches = [new TextEncoder().encode(JSON.stringify({ currentIndex: 0, json }))];
  vi.mocked(ask).mockImplementation(async () => {
    write(late);
    return answer;
  });
  const api = {
    sessionExists: async () => true,
    sessionLoad: async () => true,
    sessionNext: async () => stretches.pop() ?? new Uint8Array(),
    sessionDelete: async () => {},
  };
  const session = createSession(doc, api, { finishInk: () => write(down) });
  write(early);
  await session.start();
  return doc;
}

it.each([
  { name: "a fresh page", today: [], live: [] },
  { name: "what was written since", today: [97, 98, 99], live: [97, 98, 99] },
])("brings the last pages back, with $name on the live page", async ({ today, live }) => {
  expect(inkOf(await restart([pageWith(10), pageWith(20)], "yes", today))).toEqual([[10], [20], live]);
  expect(inkOf(await restart([pageWith(10), createPage()], "yes", today))).toEqual([[10], live]);
  const full = Array.from({ length: 50 }, () => pageWith(10));
  expect(inkOf(await restart(full, "yes", today)).slice(-2)).toEqual([[10], [10, ...live]]);
});

it("leaves today's page alone after a no", async () => {
  expect(inkOf(await restart([pageWith(10)], "no", [98, 99]))).toEqual([[98, 99]]);
});

it("asks each minute while somebody who leaves wants a late PDF saved, and ends with it", async () => {
  vi.useFakeTimers();
  const api = { sessionLoad: async () => false, sessionDelete: async () => {}, holdExit() {}, quit: vi.fn() };
  const writes = createFileWrites();
  void writes.during(wait(150_000), async () => {});
  vi.mocked(ask)
    .mockReset()
    .mockResolvedValueOnce("save")
    .mockImplementationOnce(({ bind }) => new Promise((resolve) => bind?.(resolve)));
  createSession(createDocument(), api, { writes }).exit();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ask).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ask).toHaveBeenCalledTimes(2);
  expect(api.quit).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(api.quit).toHaveBeenCalledOnce();
});
