import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ChatPage } from "./chatPage.ts";
import type { ReplyCandidate } from "./readers.ts";
import { waitExplainReply, waitNativeExplainReply, waitTranscript } from "./replyWaits.ts";

vi.mock("./pageScripts.ts", () => ({ pageScript: (text: string) => ({ text }) }));
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const marked = (inner: string) => `[[start]]\n${inner}\n[[end]]`;
const old = marked("<p>Old</p>");

/** What a wait gives, and after how many seconds, on a page that shows a text by the second. */
async function outcome<Result>(
  wait: (page: ChatPage) => Promise<Result>,
  shown: (second: number) => string,
  { writesFor = 0, hangsAfter = 100, question = () => null as number | null } = {},
) {
  const second = () => Math.floor(performance.now() / 1000);
  const page = {
    responsive: () => second() < hangsAfter,
    run: async ({ text }) =>
      text === "genericGenerating"
        ? second() < writesFor
        : { text: shown(second()), imageCount: 0, question: question() },
  } satisfies Partial<ChatPage> as unknown as ChatPage;
  const ended = wait(page).then((result) => [result, second()]);
  await vi.advanceTimersByTimeAsync(200_000);
  return ended;
}

const never = new AbortController().signal;
const stays = async () => true;

/** What the page showed before. */
const before = (text: string, question: number | null = null) => ({ text, imageCount: 0, question });

const transcript = (page: ChatPage) => waitTranscript(page, before(old), 2, never);
const firstPage = marked('<article data-page="1"><p>First</p></article>');

test.each([
  ["new markup", marked("<p>New</p>"), 3],
  ["escaped markup in a code block", marked("```html\n&LT;p&gt;New\n```"), 3],
  ["markup before a pair with nothing but fences", `${marked("<p>New</p>")}${marked("```\n```")}`, 3],
  ["markup before words that quote the marks", `${marked("<p>New</p>")} Between [[start]] and [[end]].`, 3],
  ["the old markup with new words around it", `Again: ${old}`, 60],
  ["words without marks", "I can't read that", 60],
])("a transcript of %s", async (_name, text, seconds) => {
  expect(await outcome(transcript, () => text)).toEqual([text, seconds]);
});

test.each([
  ["grows", (second: number) => (second < 90 ? `[[start]]\n<p>${second}` : marked("<p>New</p>")), 0, 92],
  [
    "has not begun while the model thinks",
    (second: number) => (second < 80 ? old : marked("<p>New</p>")),
    80,
    82,
  ],
  [
    "pauses in a page with marks of its own",
    (second: number) => (second < 20 ? `${marked("<p>First</p>")}\n[[start]]\n<p>Sec` : marked("<p>New</p>")),
    0,
    22,
  ],
  [
    "pauses between pages with marks of their own",
    (second: number) => (second < 20 ? firstPage : marked("<p>New</p>")),
    20,
    22,
  ],
  [
    "pauses there with escaped markup",
    (second: number) => (second < 20 ? firstPage.replaceAll("<", "&lt;") : marked("<p>New</p>")),
    20,
    22,
  ],
  ["lacks a page, but not for ever", () => firstPage, 200, 62],
])("a transcript is waited for while it %s", async (_name, shown, writesFor, seconds) => {
  expect(await outcome(transcript, shown, { writesFor })).toEqual([shown(seconds), seconds]);
});

test("no transcript comes from a page that stays as it was", async () => {
  expect(await outcome(transcript, () => old)).toEqual([null, 60]);
});

test.each([
  ["notes", (page: ChatPage) => waitTranscript(page, before(old, 1), 1, never), old, 8],
  [
    "an explanation",
    (page: ChatPage) => waitExplainReply(page, before(old, 1), ["Explain"], stays, never),
    { text: { shown: old } },
    7,
  ],
])(
  "%s may say what the last reply said, but belong to the new question",
  async (_name, wait, result, seconds) => {
    const question = () => (performance.now() < 5000 ? 1 : 2);
    expect(await outcome<unknown>(wait, () => old, { question })).toMatchObject([result, seconds]);
  },
);

test("nobody waits for a page that hangs", async () => {
  expect(await outcome(transcript, () => "Half", { hangsAfter: 8 })).toEqual([null, 8]);
});

test.each([
  ["once it has stopped changing", (second: number) => `Part ${Math.min(second, 4)}`, 0, "Part 4", 6],
  ["only after the page has stopped writing", () => "Whole", 10, "Whole", 12],
  ["never from our own message", () => "Explain", 0, undefined, 30],
])("an explanation is taken %s", async (_name, shown, writesFor, text, seconds) => {
  const explain = async (page: ChatPage) =>
    (await waitExplainReply(page, before(""), ["Explain this"], stays, never))?.text;
  expect(await outcome(explain, shown, { writesFor })).toEqual([text && { shown: text }, seconds]);
});

test("a service's reply is waited for until it says something", async () => {
  const read = async () => {
    const markdown = performance.now() < 5000 ? marked("") : "Because";
    return { status: "copied", reply: { text: { markdown }, sources: [] } as unknown as ReplyCandidate };
  };
  const explain = async (page: ChatPage) => (await waitNativeExplainReply(page, read, never))?.text;
  expect(await outcome(explain, () => "")).toEqual([{ markdown: "Because" }, 5]);
});
