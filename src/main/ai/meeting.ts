import type {
  AiExplainRequest,
  AiExplainResult,
  AiTranscribeRequest,
  AiTranscribeResult,
} from "../../shared/ai.ts";
import { removeInsertedImageLinks } from "../../shared/boardText/index.ts";
import { before, pause } from "../waits.ts";
import { pageKind } from "./addresses.ts";
import type { ChatPage } from "./chatPage.ts";
import { isAsked } from "./composers.ts";
import { decodePictures } from "./paste.ts";
import { nothingShown, peek, type ReplyCandidate } from "./readers.ts";
import { resolveReplyImages } from "./replyImages.ts";
import { explainBody, waitExplainReply, waitNativeExplainReply, waitTranscript } from "./replyWaits.ts";
import { focusDelayMs, type Send } from "./send.ts";
import type { AiWindow, OpenChat } from "./window.ts";

const failure = { ok: false } as const;

/** Ends once the page shows another conversation. A new one gets an address of its own, so one move is none. */
function conversation(page: ChatPage, entry: string): AbortSignal {
  if (page.url() !== entry) return page.place();
  const ended = new AbortController();
  page.place().addEventListener("abort", () => page.place().addEventListener("abort", () => ended.abort()));
  return ended.signal;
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
      await pause(focusDelayMs, job);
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
        const text = isAsked(outcome) && (await waitTranscript(chat.page, baseline, job));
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
        if (page.url() !== entry) return failure;
        const question = { prompt, pngs, includeImages: true, imagesOnly: false };
        const { outcome, read } = await send(chat, question, job);
        // Nobody sees the bar here: a page that can confirm a question has to.
        if (read ? outcome !== "sent" : !isAsked(outcome)) return failure;
        // The paste has taken the focus from the board.
        window.park();

        const here = read ? job : AbortSignal.any([job, conversation(page, entry)]);
        const reply = read
          ? await waitNativeExplainReply(page, read, here)
          : await waitExplainReply(page, baseline, prompts, here);
        return reply ? explanation(page, reply, prompts, here) : failure;
      }),
  };
}
