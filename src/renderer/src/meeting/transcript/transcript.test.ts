import { expect, it, vi } from "vitest";
import { createPage } from "../../document/pages.ts";
import type { MeetingPage } from "../feature.ts";
import { createMeetingTranscript } from "./transcript.ts";

const afterMinute = <Answer>(answer: Answer) =>
  new Promise<Answer>((resolve) => setTimeout(resolve, 60_000, answer));
const slot = { heading: "", raw: "Notes", signatures: [], sketches: [] };

vi.mock("../../ui/notice.ts", () => ({
  createFailure: () => ({ tell: () => afterMinute(undefined), forget() {} }),
}));
let giveUp = () => {};
vi.mock("../../ui/waitCard.ts", () => ({
  createWaitCard: () => ({
    show(_title: string, cancelled: () => void) {
      giveUp = cancelled;
    },
    hide() {},
  }),
}));
vi.mock("./transcribe.ts", () => ({ transcribe: () => afterMinute([slot]) }));
vi.mock("./wordDocument.ts", () => ({ transcriptDocx: async () => new Uint8Array(1) }));

/** The chat service has read the pages, and the host writes the document. */
async function writeNotes() {
  vi.useFakeTimers();
  const { commands, beforeExit } = createMeetingTranscript({
    api: { shareWriteFile: () => afterMinute("notes.docx"), aiTranscribeCancel: async () => {} },
    doc: { pageIndex: 0, pages: [createPage()] },
    leaveEdit() {},
  } as unknown as MeetingPage);
  commands?.transcript?.();
  expect(beforeExit?.()).toBeUndefined();
  await vi.advanceTimersByTimeAsync(60_000);
  await vi.dynamicImportSettled();
  return beforeExit;
}

it("holds the exit while the notes are written and until their message is read, but for no chat service", async () => {
  const beforeExit = await writeNotes();
  const leave = vi.fn();
  void Promise.resolve(beforeExit?.()).then(leave);
  await vi.advanceTimersByTimeAsync(119_999);
  expect(leave).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(leave).toHaveBeenCalled();
});

it("holds no exit for notes that were given up while a slow drive took them", async () => {
  const beforeExit = await writeNotes();
  giveUp();
  expect(beforeExit?.()).toBeUndefined();
});
