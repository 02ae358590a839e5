import type { ReplyText } from "../../shared/ai.ts";
import { type ImageWishes, longestCopiedText, longestShownText } from "../../shared/chatScripts.ts";
import { asText } from "../../shared/json.ts";
import { chatServices } from "../config/chatServices.ts";
import { pageKind } from "./addresses.ts";
import type { ChatPage } from "./chatPage.ts";
import { imageEntries, type ReplyImageSource } from "./imageSources.ts";
import { pageScript } from "./pageScripts.ts";
import { asRecord } from "./requests.ts";

// One reader of the latest reply for each kind of chat page.

const readMs = 3500;

/** A reply as the page has it, before any picture is fetched. */
export interface ReplyCandidate {
  onlyImages: boolean;
  includeImages: boolean;
  text: ReplyText;
  sources: ReplyImageSource[];
  /** Whether it is still the page's latest reply. */
  current(): Promise<boolean>;
}

export interface Reading {
  status: string;
  reply?: ReplyCandidate;
}

const copiedText = (text: unknown): ReplyText => ({ markdown: asText(text).slice(0, longestCopiedText) });

async function confirmsInPlace(page: ChatPage, script: { text: string }): Promise<boolean> {
  const address = page.url();
  return (await page.confirms(script)) && page.url() === address;
}

/** With a request's id, only the reply to that send counts. */
export async function chatGptCandidate(page: ChatPage, requestId?: number): Promise<Reading> {
  const isOurs = async () =>
    requestId === undefined || confirmsInPlace(page, pageScript("chatGptIsSendCurrent", requestId));
  if (!(await isOurs())) return { status: "reply-changed" };
  const answer = asRecord(await page.run(pageScript("chatGptNativeCopy"), readMs));
  const { key } = answer;
  const status = asText(answer.status);
  if (status !== "copyable" || typeof key !== "string") return { status };
  const onlyImages = answer.imagesOnly === true;
  const includeImages = onlyImages || answer.includeImages === true;
  const reply: ReplyCandidate = {
    onlyImages,
    includeImages,
    text: copiedText(onlyImages ? "" : answer.text),
    sources: includeImages ? imageEntries(answer.images) : [],
    current: async () => (await isOurs()) && confirmsInPlace(page, pageScript("chatGptIsCurrent", key)),
  };
  return { status, reply };
}

export async function doubaoCandidate(page: ChatPage, draftId: string | null = null): Promise<Reading> {
  const answer = asRecord(
    await page.run(pageScript("doubaoRead", chatServices.doubao.origins, draftId), readMs),
  );
  const { ticket } = answer;
  const status = asText(answer.status);
  if (typeof ticket !== "number" || !Number.isSafeInteger(ticket)) return { status };
  const onlyImages = answer.onlyImages === true;
  const reply: ReplyCandidate = {
    onlyImages,
    includeImages: answer.includeImages === true,
    text: copiedText(onlyImages ? "" : answer.text),
    sources: imageEntries(answer.images),
    current: () => confirmsInPlace(page, pageScript("doubaoIsCurrent", ticket)),
  };
  return { status, reply };
}

/** What any page shows as the reply to its latest question. */
export interface Peek {
  text: string;
  imageCount: number;
  /** Stands for that question; null where the page shows none. */
  question: number | null;
}

export const nothingShown: Peek = { text: "", imageCount: 0, question: null };

export const samePeek = (a: Peek, b: Peek): boolean => a.text === b.text && a.imageCount === b.imageCount;

/** Whether it answers a question that was asked since. Only where none is shown, the words have to tell. */
export const answersAnew = (seen: Peek, before: Peek): boolean =>
  seen.question === null ? !samePeek(seen, before) : seen.question !== before.question;

const finite = (value: unknown) => (typeof value === "number" && Number.isFinite(value) ? value : null);

/** A page that can't be read shows nothing. */
export async function peek(page: ChatPage, preferMarks: boolean): Promise<Peek> {
  const { text, imageCount, question } = asRecord(
    await page.run(pageScript("peekReply", preferMarks)).catch(() => null),
  );
  return {
    text: asText(text).slice(0, longestShownText(preferMarks)).trim(),
    imageCount: finite(imageCount) ?? 0,
    question: finite(question),
  };
}

export const genericGenerating = async (page: ChatPage): Promise<boolean> =>
  (await page.run(pageScript("genericGenerating"))) === true;

const writingSigns = {
  chatgpt: "chatGptGenerating",
  doubao: "doubaoGenerating",
  generic: "genericGenerating",
} as const;

/** Whether a question would meet a reply under way. On the services' own pages other things can be stopped as well. */
export const isWriting = async (page: ChatPage, ms?: number): Promise<boolean> =>
  (await page.run(pageScript(writingSigns[pageKind(page.url())]), ms)) === true;

/** The reply of a page that tells nothing of its turns: current for as long as it reads the same. */
export async function peekedReply(page: ChatPage, seen: Peek, wishes: ImageWishes): Promise<ReplyCandidate> {
  const { includeImages } = wishes;
  const onlyImages = includeImages && wishes.imagesOnly;
  const pictures = includeImages ? await page.run(pageScript("peekImages", false)).catch(() => null) : null;
  return {
    onlyImages,
    includeImages,
    text: { shown: onlyImages ? "" : seen.text },
    sources: imageEntries(asRecord(pictures).srcs),
    current: async () => !(await genericGenerating(page)) && samePeek(await peek(page, false), seen),
  };
}

export async function genericCandidate(
  page: ChatPage,
  wishesFor: (seen: Peek) => ImageWishes,
): Promise<Reading> {
  if (await genericGenerating(page)) return { status: "generating" };
  const seen = await peek(page, false);
  return { status: "copyable", reply: await peekedReply(page, seen, wishesFor(seen)) };
}
