import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { wait } from "../../shared/wait.ts";
import { withTimeout } from "../../shared/withTimeout.ts";
import type { ChatPage } from "./chatPage.ts";
import { createTurns } from "./turns.ts";

vi.mock("./pageScripts.ts", () => ({ pageScript: (text: string) => ({ text }) }));
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const never = new AbortController().signal;

interface Lesson {
  /** From when to when the page writes a reply, in seconds. */
  writes?: [number, number];
  /** When the reply is copied to the board. */
  copied?: number;
  /** What the input holds by the second. */
  input?: (second: number) => string;
  /** When the question is asked that waits. */
  asked?: number;
}

const second = () => performance.now() / 1000;

const pageOf = ({ writes = [0, 0], input = () => "" }: Lesson) =>
  ({
    url: () => "https://chat.example/",
    responsive: () => true,
    run: async ({ text }) =>
      text === "inputContent"
        ? { words: input(second()), pictures: 0 }
        : second() >= writes[0] && second() < writes[1],
  }) satisfies Partial<ChatPage> as unknown as ChatPage;

/** When its turn comes, and what keeps it from the page even then. */
async function turnOf(lesson: Lesson) {
  const { copied, asked = 1 } = lesson;
  const page = pageOf(lesson);
  const turns = createTurns();
  turns.noteQuestion(page, never);
  await turns.take(page, async () => "sent");
  if (copied) setTimeout(turns.noteCopied, copied * 1000);
  await vi.advanceTimersByTimeAsync(asked * 1000);
  turns.noteQuestion(page, never);
  const time = new AbortController();
  setTimeout(() => time.abort(), 60_000);
  const turn = turns.waitForTurn(page, time.signal, never);
  const ended = turn.then((hindrance) => [Math.round(second()), hindrance]);
  await vi.advanceTimersByTimeAsync(100_000);
  return ended;
}

test.each<[string, Lesson, number, string | null]>([
  ["as soon as the reply has been copied", { writes: [0, 20], copied: 23 }, 23, null],
  ["10 s after the reply was whole", { writes: [0, 20] }, 30, null],
  ["so too when it is asked in between", { writes: [0, 20], asked: 25 }, 30, null],
  ["at once after that", { writes: [0, 20], asked: 40 }, 40, null],
  ["left to the teacher when the reply takes too long", { writes: [0, 90] }, 61, "writing"],
  ["after a reply that was whole in the last moment", { writes: [0, 58] }, 68, null],
])("a question's turn comes %s", async (_name, lesson, seconds, hindrance) => {
  expect(await turnOf(lesson)).toEqual([seconds, hindrance]);
});

const between = (from: number, to: number) => (second: number) =>
  second >= from && second < to ? "Mine" : "";

test.each<[string, Lesson, number, string | null]>([
  ["until it is emptied", { copied: 3, input: between(2, 20) }, 22, null],
  ["until it is sent and answered", { copied: 3, input: between(2, 20), writes: [21, 30] }, 40, null],
  ["until its minute is over", { copied: 3, input: between(2, 99) }, 61, "draft"],
  ["but not for what stood there before", { copied: 3, input: () => "Old" }, 3, null],
])("a question waits for what the teacher writes, %s", async (_name, lesson, seconds, hindrance) => {
  expect(await turnOf(lesson)).toEqual([seconds, hindrance]);
});

test("a question that was left in the page is the teacher's to send, whatever he copied and asked meanwhile", async () => {
  let input = "";
  const page = pageOf({ input: () => input });
  const turns = createTurns();
  turns.noteQuestion(page, never);
  await turns.take(page, async () => {
    input = "Solve";
    turns.noteCopied();
    turns.noteQuestion(page, never);
    return "send-not-ready";
  });
  expect(await turns.holdsDraft(page)).toBe(true);
});

test("a page that is busy with its reply while nobody waits isn't taken for one that hangs", async () => {
  const missed = vi.fn();
  const run = (_script: unknown, ms = 2500) => withTimeout(wait(8000), ms).catch(missed);
  await createTurns().take({ ...pageOf({}), run }, async () => "sent");
  await vi.advanceTimersByTimeAsync(9000);
  expect(missed).not.toHaveBeenCalled();
});
