import { afterEach, beforeEach, expect, test, vi } from "vitest";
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

/** When its turn comes, and what keeps it from the page even then. */
async function turnOf({ writes = [0, 0], copied, input = () => "", asked = 1 }: Lesson) {
  const second = () => performance.now() / 1000;
  const page = {
    url: () => "https://chat.example/",
    responsive: () => true,
    run: async ({ text }) =>
      text === "inputContent"
        ? { words: input(second()), pictures: 0 }
        : second() >= writes[0] && second() < writes[1],
  } satisfies Partial<ChatPage> as unknown as ChatPage;
  const turns = createTurns();
  turns.noteQuestion(page, never);
  turns.begin();
  turns.end(page, true);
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
