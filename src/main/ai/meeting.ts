import type {
  AiExplainRequest,
  AiExplainResult,
  AiTranscribeRequest,
  AiTranscribeResult,
} from "../../shared/ai.ts";
import { removeInsertedImageLinks } from "../../shared/boardText/index.ts";
import { before } from "../waits.ts";
import { pageKind } from "./addresses.ts";
import type { ChatPage } from "./chatPage.ts";
import { isAsked } from "./composers.ts";
import { decodePictures } from "./paste.ts";
import { nothingShown, peek, type ReplyCandidate } from "./readers.ts";
import { resolveReplyImages } from "./replyImages.ts";
import {
  explainBody,
  waitExplainReply,
  waitForEarlierReply,
  waitNativeExplainReply,
  waitTranscript,
} from "./replyWaits.ts";
import type { Send } from "./send.ts";
import type { AiWindow, OpenChat } from "./window.ts";

const failure = { ok: false } as const;

/** Stands for the page's place in its history, which stays the same when only its address is replaced. */
const placeInHistory = (page: ChatPage) =>
  page.run({ text: "navigation.currentEntry.key" }).catch(() => undefined);

/** Tells whether the page still shows the conversation of a question that was asked at a place. A new one gets its own. */
function followConversation(page: ChatPage, entry: unknown): () => Promise<boolean> {
  let own = entry;
  return async () => {
    const here = (await placeInHistory(page)) ?? own;
    if (own === entry || entry === undefined) own = here;
    return here === own;
  };
}

/** The meeting board's questions, asked and answered with the window parked out of sight. */
export function createMeetingFlows(window: AiWindow, send: Send) {
  async function parked<Result extends { ok: boolean }>(
    pictures: string[],
    job: AbortSignal,
    flow: (chat: OpenChat, pngs: Buffer[]) => Promise<Result>,
  ): Promise<Result | typeof failure> {
    const pngs = decodePictures(pictures);
    if (!pngs) return failure;
    const chat = await window.openSelected(job);
    if (job.aborted || !chat.loaded) return failure;
    let answered = false;
    try {
      window.park();
      if (!(await waitForEarlierReply(chat.page, job))) return failure;
      const result = await flow(chat, pngs);
      answered = result.ok;
      return result;
    } finally {
      window.unpark();
      // The next question must meet neither the pictures of this one nor its late reply.
      if (!answered) window.startAnew(chat.portal);
    }
  }

  async function explanation(
    page: ChatPage,
    reply: ReplyCandidate,
    prompts: string[],
    job: AbortSignal,
  ): Promise<AiExplainResult> {
    if (!(await before(job, reply.current()))) return failure;
    const images = await resolveReplyImages(page, reply.sources, job);
    if (!(await before(job, reply.current()))) return failure;
    const addresses = images.flatMap((image) => image.addresses);
    const text = explainBody(removeInsertedImageLinks(reply.text, addresses), prompts);
    return text || images.length > 0 ? { ok: true, text, images: images.map(({ data }) => data) } : failure;
  }

  return {
    /** What has been sent is answered, whichever model is chosen meanwhile. */
    transcribeBatch(
      batch: AiTranscribeRequest,
      job: AbortSignal,
      portal: AbortSignal,
    ): Promise<AiTranscribeResult> {
      const toBeSent = AbortSignal.any([job, portal]);
      return parked(batch.pngs, toBeSent, async (chat, pngs): Promise<AiTranscribeResult> => {
        const baseline = await peek(chat.page, true);
        const question = { prompt: batch.prompt, pngs, includeImages: false, imagesOnly: false };
        const { outcome } = await send(chat, question, toBeSent);
        const text = isAsked(outcome) && (await waitTranscript(chat.page, baseline, pngs.length, job));
        return text ? { ok: true, text } : failure;
      });
    },

    explainShot: (shot: AiExplainRequest, job: AbortSignal): Promise<AiExplainResult> =>
      parked([shot.png], job, async (chat, pngs) => {
        const { page, portal } = chat;
        const entry = page.url();
        const generic = pageKind(portal) === "generic";
        const prompt = generic ? shot.prompt : shot.webPrompt;
        const prompts = [...shot.prompts, prompt];
        const baseline = generic ? await peek(page, false) : nothingShown;
        const isInConversation = followConversation(page, await placeInHistory(page));
        if (page.url() !== entry) return failure;
        const question = { prompt, pngs, includeImages: true, imagesOnly: false };
        const { outcome, read } = await send(chat, question, job);
        // Nobody sees the bar here: a page that can confirm a question has to.
        if (read ? outcome !== "sent" : !isAsked(outcome)) return failure;
        // The paste has taken the focus from the board.
        window.park();

        const reply = read
          ? await waitNativeExplainReply(page, read, job)
          : await waitExplainReply(page, baseline, prompts, isInConversation, job);
        return reply ? explanation(page, reply, prompts, job) : failure;
      }),
  };
}
