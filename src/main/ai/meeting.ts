import type {
  AiExplainRequest,
  AiExplainResult,
  AiTranscribeRequest,
  AiTranscribeResult,
} from "../../shared/ai.ts";
import { removeInsertedImageLinks } from "../../shared/boardText/index.ts";
import { originOf, pageKind, reachedPortal } from "./addresses.ts";
import type { ChatPage } from "./chatPage.ts";
import { chatGptCandidate, doubaoCandidate, nothingShown, peek, type ReplyCandidate } from "./readers.ts";
import { resolveReplyImages } from "./replyImages.ts";
import { explainBody, waitExplainReply, waitNativeExplainReply, waitTranscript } from "./replyWaits.ts";
import { decodePictures, focusDelayMs, type PasteAndSend } from "./send.ts";
import type { AiWindow, OpenChat } from "./window.ts";
import { hold, type Wanted } from "./work.ts";

const failure = { ok: false } as const;

/** A new conversation gets an address of its own; after a second move the page shows another one. */
function movesAtMostOnce(page: ChatPage, entry: string): Wanted {
  let fixed = entry;
  return () => {
    if (fixed === entry) fixed = page.url();
    return page.url() === fixed;
  };
}

/** The meeting board's questions, asked and answered with the window parked out of sight. */
export function createMeetingFlows(window: AiWindow, pasteAndSend: PasteAndSend) {
  async function parked<Result extends { ok: boolean }>(
    pictures: string[],
    wanted: Wanted,
    flow: (chat: OpenChat, pngs: Buffer[]) => Promise<Result>,
  ): Promise<Result | typeof failure> {
    const pngs = wanted() && decodePictures(pictures);
    if (!pngs) return failure;
    const chat = await window.openSelected(wanted);
    if (!wanted() || !chat.loaded || !reachedPortal(chat.page.url(), chat.portal)) return failure;
    let answered = false;
    try {
      window.park();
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
    alive: Wanted,
  ): Promise<AiExplainResult> {
    const current = async () => alive() && (await reply.current()) && alive();
    if (!(await current())) return failure;
    const images = await resolveReplyImages(page, reply.sources, alive);
    if (!(await current())) return failure;
    const addresses = images.flatMap((image) => image.addresses);
    const text = explainBody(removeInsertedImageLinks(reply.text, addresses), prompts);
    return text || images.length > 0 ? { ok: true, text, images: images.map(({ data }) => data) } : failure;
  }

  return {
    /** What has been sent is answered, whichever model is chosen meanwhile. */
    transcribeBatch(job: AiTranscribeRequest, wanted: Wanted, onPortal: Wanted): Promise<AiTranscribeResult> {
      const toBeSent = () => wanted() && onPortal();
      return parked(job.pngs, toBeSent, async (chat, pngs): Promise<AiTranscribeResult> => {
        if (!(await hold(focusDelayMs, toBeSent))) return failure;
        const baseline = await peek(chat.page, true);
        const message = { prompt: job.prompt, pngs, includeImages: false, imagesOnly: false, meeting: false };
        if (!toBeSent() || !(await pasteAndSend(chat, message, toBeSent))) return failure;
        const text = await waitTranscript(chat.page, baseline, wanted);
        return text ? { ok: true, text } : failure;
      });
    },

    explainShot: (job: AiExplainRequest, wanted: Wanted): Promise<AiExplainResult> =>
      parked([job.png], wanted, async (chat, pngs) => {
        const { page } = chat;
        const entry = page.url();
        const alive = () => wanted() && originOf(page.url()) === originOf(entry);
        const generic = pageKind(entry) === "generic";
        const prompt = generic ? job.prompt : job.webPrompt;
        const prompts = [...job.prompts, prompt];

        if (!(await hold(focusDelayMs, alive))) return failure;
        const baseline = generic ? await peek(page, false) : nothingShown;
        if (!alive() || page.url() !== entry) return failure;
        const message = { prompt, pngs, includeImages: true, imagesOnly: false, meeting: true };
        const sent = await pasteAndSend(chat, message, alive);
        if (!sent || !alive()) return failure;
        // The paste has taken the focus from the board.
        window.park();

        if (sent.kind === "generic") {
          const inConversation = movesAtMostOnce(page, entry);
          const stays = () => alive() && inConversation();
          const reply = await waitExplainReply(page, baseline, prompts, stays);
          return reply ? explanation(page, reply, prompts, stays) : failure;
        }
        const read = () =>
          sent.kind === "chatgpt"
            ? chatGptCandidate(page, sent.requestId)
            : doubaoCandidate(page, sent.draftId);
        const reply = await waitNativeExplainReply(page, read, alive);
        return reply ? explanation(page, reply, prompts, alive) : failure;
      }),
  };
}
