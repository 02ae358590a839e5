import type { ReplyText } from "../../shared/ai.ts";
import { formatBoardText } from "../../shared/boardText/index.ts";
import { holdsTags, lastMarkup, unclosedPart } from "../../shared/replyMarks.ts";
import { before, doneBefore, pause, withTimeLimit } from "../waits.ts";
import type { ChatPage } from "./chatPage.ts";
import {
  answersAnew,
  genericGenerating,
  isWriting,
  type Peek,
  peek,
  peekedReply,
  type Reading,
  type ReplyCandidate,
  samePeek,
} from "./readers.ts";

// Nobody presses a button for the meeting board: it looks at the page again and again until the reply is whole. So does
// a question that waits for the reply before it.

const replyPollMs = 400;
const replyStableMs = 2500;
const replyTimeoutMs = 60_000;
/** Ten full pages are minutes of writing. */
const transcriptTimeoutMs = 15 * 60_000;
const explainTimeoutMs = 30_000;
/** How long a question waits for a reply that nobody sees, or for words that somebody has left in the input. */
export const longestWaitMs = 60_000;

/**
 * Looks until there is an outcome, null being one; undefined when the time is up. A page that hangs gives null, and the
 * end of the job is a failure.
 */
export async function poll<Result>(
  page: ChatPage,
  forMs: number,
  job: AbortSignal,
  look: () => Promise<Result | null | undefined>,
): Promise<Result | null | undefined> {
  const end = performance.now() + replyPollMs + forMs;
  for (;;) {
    await pause(replyPollMs, job);
    if (!page.responsive()) return null;
    if (performance.now() >= end) return undefined;
    const outcome = await before(job, look());
    if (outcome !== undefined) return outcome;
  }
}

/**
 * A page that still writes takes no question; one that doesn't answer at once may be busy with that. Tells whether it has
 * come to an end. One that hangs isn't waited for.
 */
export function waitForEarlierReply(page: ChatPage, job: AbortSignal): Promise<boolean> {
  const look = async () => ((await isWriting(page).catch(() => page.url() !== "")) ? undefined : true);
  const isWritten = (limit: AbortSignal) =>
    doneBefore(limit, poll(page, Number.POSITIVE_INFINITY, limit, look));
  return withTimeLimit(longestWaitMs, isWritten, job);
}

const references: Record<string, string> = { lt: "<", gt: ">", quot: '"', "#39": "'", amp: "&" };
const decodeEntities = (text: string) =>
  text.replace(/&(lt|gt|quot|#39|amp);/gi, (_whole, name: string) => references[name.toLowerCase()] ?? "");

const markedMarkup = (text: string) => lastMarkup(text, decodeEntities);

/**
 * Waits for as long as the reply grows. One that stops without closing its marks is taken as it was last seen; whoever
 * reads it has to find out what is missing.
 */
export async function waitTranscript(
  page: ChatPage,
  baseline: Peek,
  pageCount: number,
  job: AbortSignal,
): Promise<string | null> {
  let last = "";
  let lastChange = performance.now();
  // Counted in polls, so that a slow machine doesn't take one look for a long quiet.
  let stableMs = 0;

  function isClosed({ text, question }: Peek): boolean {
    const markup = markedMarkup(text);
    // Where only the words tell, new ones may stand around the old notes.
    const isNew = question !== null || markup !== markedMarkup(baseline.text);
    // Some models put marks around each page, and pause in one.
    return isNew && markup?.includes("<") === true && !holdsTags(unclosedPart(text));
  }

  const isGenerating = () => genericGenerating(page).catch(() => false);

  /** Between two pages that have marks of their own. Without articles nothing tells how many have come. */
  async function isPausing({ text }: Peek): Promise<boolean> {
    const articles = decodeEntities(text).match(/<article/gi);
    return articles !== null && articles.length < pageCount && (await isGenerating());
  }

  const outcome = await poll(page, transcriptTimeoutMs, job, async () => {
    const seen = await peek(page, true);
    const isNew = answersAnew(seen, baseline);
    stableMs = isNew && seen.text === last ? stableMs + replyPollMs : 0;
    if (isNew && seen.text !== last) {
      last = seen.text;
      lastChange = performance.now();
    }
    const isOverdue = performance.now() - lastChange >= replyTimeoutMs;
    // Some pages always look as if they write.
    if (!isOverdue && (await isPausing(seen))) stableMs = 0;
    if (stableMs >= replyStableMs && isClosed(seen)) return last;
    if (!isOverdue) return undefined;
    // Some models think for long before they write.
    return (await isGenerating()) ? undefined : last || null;
  });
  return outcome === undefined ? last || null : outcome;
}

/** Null also for what is only our own message, which a page may show as its latest. */
export function explainBody(text: ReplyText, prompts: string[]): string | null {
  const body = formatBoardText(text, true).trim();
  return body && !prompts.some((prompt) => prompt.includes(body)) ? body : null;
}

export async function waitExplainReply(
  page: ChatPage,
  baseline: Peek,
  prompts: string[],
  isInConversation: () => Promise<boolean>,
  job: AbortSignal,
): Promise<ReplyCandidate | null> {
  let last = baseline;
  let stableSince = performance.now();
  const reply = await poll(page, explainTimeoutMs, job, async () => {
    if (!(await isInConversation())) return null;
    const seen = await peek(page, false);
    // A page on its way to the conversation's own address doesn't answer for a moment.
    const generating = await genericGenerating(page).catch(() => true);
    if (generating || !answersAnew(seen, baseline) || !samePeek(seen, last)) stableSince = performance.now();
    last = seen;
    if (performance.now() - stableSince < replyStableMs) return undefined;
    const earlierImages = seen.question === null ? baseline.imageCount : 0;
    if (!explainBody({ shown: seen.text }, prompts) && seen.imageCount <= earlierImages) return undefined;
    return peekedReply(page, seen, { includeImages: true, imagesOnly: false });
  });
  return reply ?? null;
}

export async function waitNativeExplainReply(
  page: ChatPage,
  read: () => Promise<Reading>,
  job: AbortSignal,
): Promise<ReplyCandidate | null> {
  const found = await poll(page, replyTimeoutMs, job, async () => {
    const { status, reply } = await read();
    if (reply && (formatBoardText(reply.text, true) || reply.sources.length > 0)) return reply;
    return status === "reply-changed" || status === "wrong-page" ? null : undefined;
  });
  return found ?? null;
}
