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
  /** After so many seconds it looks so again. */
  again?: number;
  /** How long it takes to answer a script. */
  answerMs?: number;
  /** When the reply is copied to the board. */
  copied?: number;
  /** What the input holds by the second. */
  input?: (second: number) => string;
  /** How many pictures are there. */
  pictures?: () => number;
  /** When the question is asked that waits. */
  asked?: number;
  /** From when to when the window is hidden. */
  hidden?: [number, number];
}

const second = () => performance.now() / 1000;

const pageOf = ({
  writes = [0, 0],
  again = Number.POSITIVE_INFINITY,
  answerMs = 0,
  input = () => "",
  pictures = () => 0,
}: Lesson) =>
  ({
    url: () => "https://chat.example/",
    responsive: () => true,
    async run({ text }) {
      if (answerMs > 0) await wait(answerMs);
      return text === "inputContent"
        ? { words: input(second()), pictures: pictures() }
        : second() % again >= writes[0] && second() % again < writes[1];
    },
  }) satisfies Partial<ChatPage> as unknown as ChatPage;

/** When its turn comes, or is given up. */
async function turnOf(lesson: Lesson) {
  const { copied, asked = 1, hidden = [0, 0] } = lesson;
  const page = pageOf(lesson);
  const turns = createTurns();
  turns.noteQuestion(page, never);
  await turns.take(page, async () => "sent");
  if (copied) setTimeout(turns.noteCopied, copied * 1000);
  await vi.advanceTimersByTimeAsync(asked * 1000);
  turns.noteQuestion(page, never);
  const isSeen = () => second() < hidden[0] || second() >= hidden[1];
  const time = new AbortController();
  setTimeout(() => time.abort(), 180_000);
  const turn = turns.waitForTurn(page, isSeen, time.signal, never);
  const ended = turn.then((comes) => [Math.round(second()), comes]);
  await vi.advanceTimersByTimeAsync(700_000);
  return ended;
}

test.each<[string, Lesson, number]>([
  ["as soon as the reply has been copied", { writes: [0, 20], copied: 23 }, 23],
  ["10 s after the reply was whole", { writes: [0, 20] }, 30],
  ["so too when it is asked in between", { writes: [0, 20], asked: 25 }, 30],
  ["at once after that", { writes: [0, 20], asked: 40 }, 40],
  ["10 s after one that took long", { writes: [0, 85] }, 95],
  ["after a reply that was whole in the last moment", { writes: [0, 178] }, 188],
  ["after 3 minutes of what can be no reply", { writes: [0, 999] }, 181],
  ["so too where that comes and goes", { writes: [0, 3], again: 8 }, 184],
  ["or where each look takes a second", { writes: [0, 999], answerMs: 500 }, 182],
])("a question's turn comes %s", async (_name, lesson, seconds) => {
  expect(await turnOf(lesson)).toEqual([seconds, true]);
});

const between = (from: number, to: number) => (second: number) =>
  second >= from && second < to ? "Mine" : "";

test.each<[string, Lesson, number, boolean]>([
  ["until it is emptied", { copied: 3, input: between(2, 20) }, 22, true],
  ["until it is sent and answered", { copied: 3, input: between(2, 20), writes: [21, 30] }, 40, true],
  ["until its minute is over", { copied: 3, input: between(2, 999) }, 62, false],
  ["which begins when he sees it", { copied: 3, input: between(2, 999), hidden: [0, 80] }, 140, false],
  ["of which he may see a part later", { copied: 3, input: between(2, 999), hidden: [32, 80] }, 110, false],
  ["which begins after the reply", { input: between(2, 999), writes: [0, 80] }, 140, false],
  ["and no longer than 3 minutes", { input: between(2, 999), hidden: [0, 999] }, 181, false],
  ["but not for what stood there before", { copied: 3, input: () => "Old" }, 3, true],
])("a question waits for what the teacher writes, %s", async (_name, lesson, seconds, comes) => {
  expect(await turnOf(lesson)).toEqual([seconds, comes]);
});

test.each([
  ["was writing", 0],
  ["writes again", 15],
])(
  "a question that was left in a page that %s is the teacher's to send, whatever he copied and asked since",
  async (_name, from) => {
    let input = "";
    const page = pageOf({ input: () => input, writes: [from, 99] });
    const turns = createTurns();
    turns.noteQuestion(page, never);
    await turns.take(page, async () => {
      input = "Solve";
      turns.noteCopied();
      turns.noteQuestion(page, never);
      return "send-not-ready";
    });
    expect(await turns.holdsDraft(page)).toBe(true);
    await vi.advanceTimersByTimeAsync(20_000);
    turns.noteQuestion(page, never);
    expect(await turns.holdsDraft(page)).toBe(true);
  },
);

test("what the teacher writes while the page answers him is his, also before the first question", async () => {
  const page = pageOf({ input: () => "Mine", writes: [0, 99] });
  const turns = createTurns();
  turns.noteQuestion(page, never);
  expect(await turns.holdsDraft(page)).toBe(true);
});

test("a picture that came too late for its question keeps no other from a page that answers the words", async () => {
  let pictures = 0;
  const page = pageOf({ pictures: () => pictures, writes: [0, 99] });
  const turns = createTurns();
  turns.noteQuestion(page, never);
  await turns.take(page, async () => {
    pictures = 1;
    return "send-unconfirmed";
  });
  await vi.advanceTimersByTimeAsync(1000);
  turns.noteQuestion(page, never);
  expect(await turns.holdsDraft(page)).toBe(false);
});

test("a page that is busy with its reply while nobody waits isn't taken for one that hangs", async () => {
  const missed = vi.fn();
  const run = (_script: unknown, ms = 2500) => withTimeout(wait(8000), ms).catch(missed);
  await createTurns().take({ ...pageOf({}), run }, async () => "sent");
  await vi.advanceTimersByTimeAsync(9000);
  expect(missed).not.toHaveBeenCalled();
});
