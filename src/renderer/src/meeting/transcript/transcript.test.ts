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

const holdExit = vi.fn();

/** Somebody leaves after so many minutes: in the first one the chat service reads the pages, in the next the host writes. */
async function leaveAfter(minutes: number) {
  vi.useFakeTimers();
  const { commands, beforeExit } = createMeetingTranscript({
    api: { shareWriteFile: () => afterMinute("notes.docx"), aiTranscribeCancel: async () => {}, holdExit },
    doc: { pageIndex: 0, pages: [createPage()] },
    leaveEdit() {},
  } as unknown as MeetingPage);
  commands?.transcript?.();
  await vi.advanceTimersByTimeAsync(60_000 * minutes);
  await vi.dynamicImportSettled();
  const leave = vi.fn();
  void Promise.resolve(beforeExit?.()).then(leave);
  return leave;
}

it.each([0, 1])(
  "holds the exit until the message about the notes is read: after %s minutes",
  async (minutes) => {
    const leave = await leaveAfter(minutes);
    await vi.advanceTimersByTimeAsync(60_000 * (2 - minutes));
    await vi.dynamicImportSettled();
    await vi.advanceTimersByTimeAsync(59_000);
    expect(leave).not.toHaveBeenCalled();
    expect(holdExit).toHaveBeenLastCalledWith(true);
    await vi.advanceTimersByTimeAsync(1000);
    expect(leave).toHaveBeenCalledWith(true);
  },
);

it.each([0, 1])("holds no exit for notes that are given up: after %s minutes", async (minutes) => {
  const leave = await leaveAfter(minutes);
  giveUp();
  await vi.advanceTimersByTimeAsync(0);
  expect(leave).toHaveBeenCalled();
  expect(holdExit).toHaveBeenLastCalledWith(false);
});
