/*
 * Checks how removing a page behaves around its question and its refusals. The prompt is mocked,
 * so a test sets the answer before it calls `remove`, then reads the outcome from the backgrounds
 * left in the shared `doc`, which `open` builds anew.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { BoardDocument } from "../document/document.ts";
import { createHistory } from "../document/history.ts";
import { createPage } from "../document/pages.ts";
import { text } from "../language.ts";
import { ask } from "../ui/prompt.ts";
import { createPageTurning } from "./pageTurning.ts";

vi.mock("../ui/prompt.ts", () => ({ ask: vi.fn() }));

const documentChanged = vi.fn();
let doc: BoardDocument;
let boardsPlaced = false;

/** Pages told apart by their background. */
function open(...backgrounds: string[]) {
  doc = { pageIndex: 1, pages: backgrounds.map((background) => ({ ...createPage(), background })) };
  return createPageTurning({
    beforeRemoval() {},
    withoutArrivals: (question) => question(),
    doc,
    history: createHistory(),
    finishWork() {},
    documentChanged,
    // Read through a function at the moment of removal, so the flag counts as it stands then.
    boardsPlaced: () => boardsPlaced,
  });
}
const left = () => doc.pages.map(({ background }) => background);

beforeEach(() => {
  vi.resetAllMocks();
  boardsPlaced = false;
});

it("deletes the page that the question was about, wherever it is by then", async () => {
  const { remove } = open("a", "b", "c");
  // The page put in front moves "b" from index 1 to 2, yet "b" goes, because it is looked up again
  // after the answer. The inner `remove(0)` returns at once while the first is under way, so "a"
  // stays and no second question comes.
  vi.mocked(ask).mockImplementation(async () => {
    doc.pages.unshift({ ...createPage(), background: "new" });
    doc.pageIndex++;
    await remove(0);
    return "ok";
  });
  await remove(1);
  expect(ask).toHaveBeenCalledOnce();
  expect(left()).toEqual(["new", "a", "c"]);
  expect(documentChanged).toHaveBeenCalledOnce();
});

it("keeps the page by any other answer", async () => {
  vi.mocked(ask).mockResolvedValue("cancel");
  await open("a", "b").remove(1);
  expect(left()).toEqual(["a", "b"]);
});

it.each([
  { pages: ["a"], placed: false, reason: "message.cannot_delete_last_page" },
  { pages: ["a", "b"], placed: true, reason: "message.cannot_delete_hid_recording_page" },
] as const)(
  "does not delete the first of $pages.length pages: $reason",
  async ({ pages, placed, reason }) => {
    boardsPlaced = placed;
    // With "ok" as the answer, only a refusal ahead of the deletion can keep the pages.
    vi.mocked(ask).mockResolvedValue("ok");
    await open(...pages).remove(0);
    expect(ask).toHaveBeenCalledWith(expect.objectContaining({ body: text(reason), mark: "blocked" }));
    expect(left()).toEqual(pages);
  },
);
