import type { AiAskRequest, AiReadResult } from "../../shared/ai.ts";
import type { ImageWishes } from "../../shared/chatScripts.ts";
import { before } from "../waits.ts";
import { pageKind } from "./addresses.ts";
import type { ChatPage } from "./chatPage.ts";
import { decodePictures } from "./paste.ts";
import type { Publisher } from "./publisher.ts";
import {
  answersAnew,
  chatGptCandidate,
  doubaoCandidate,
  genericCandidate,
  isWriting,
  nothingShown,
  type Peek,
  peek,
  type Reading,
  samePeek,
} from "./readers.ts";
import { resolveReplyImages } from "./replyImages.ts";
import { waitForEarlierReply } from "./replyWaits.ts";
import type { Send } from "./send.ts";
import type { AiWindow } from "./window.ts";
import type { Work } from "./work.ts";

/** The classroom's two steps, both in sight of the teacher: the question goes out, and on a press its reply comes back. */
export function createClassroomFlows(
  window: AiWindow,
  send: Send,
  publisher: Publisher,
  { dropQuestions }: Pick<Work, "dropQuestions">,
) {
  // What is wanted of the replies to the last question and the one before it, and what the page showed between them. The
  // services' own scripts keep that with each turn.
  let earlier: ImageWishes = { includeImages: false, imagesOnly: false };
  let latest = earlier;
  let between = nothingShown;

  /** The last question may still stand in the page, or have been sent from there by hand. */
  const wishesFor = (seen: Peek) =>
    answersAnew(seen, between) && !samePeek(seen, between) ? latest : earlier;

  function read(page: ChatPage): Promise<Reading> {
    const kind = pageKind(page.url());
    if (kind === "chatgpt") return chatGptCandidate(page);
    return kind === "doubao" ? doubaoCandidate(page) : genericCandidate(page, wishesFor);
  }

  async function readHere(page: ChatPage, here: AbortSignal): Promise<AiReadResult["code"]> {
    await before(here, page.injectScripts());
    const { status, reply } = await before(here, read(page));
    if (status === "generating") return "generating";
    if (!reply) return status === "no-images" ? "empty-images" : "unconfirmed";
    const current = async () => (await reply.current()) && !here.aborted;
    if (!(await before(here, current()))) return "unconfirmed";
    const images = await resolveReplyImages(page, reply.sources, here);
    if (!(await before(here, current()))) return "unconfirmed";
    return publisher.publish({ ...reply, current }, images);
  }

  return {
    /**
     * Waits for the reply before it, which can be copied meanwhile. False when there is no page to ask. What becomes of
     * the question in the page is for the bar to say.
     */
    async sendAsk(ask: AiAskRequest, job: AbortSignal): Promise<boolean> {
      const chat = await window.openSelected(job);
      const pngs = decodePictures([ask.pngBase64]);
      if (!pngs || !chat.page.url()) return false;
      const sentByHand = !(await waitForEarlierReply(chat.page, job));
      // The person sees what else he sends, and a reply that is being written would be lost.
      if (!sentByHand && !(await before(job, chat.page.oneAtATime(chat.page.dropLeftovers)))) return false;
      const wishes = { includeImages: ask.pasteImages, imagesOnly: ask.imagesOnly };
      if (pageKind(chat.portal) === "generic") {
        const seen = await before(job, peek(chat.page, false));
        [earlier, latest, between] = [wishesFor(seen), wishes, seen];
      }
      const { outcome } = await send(chat, { prompt: ask.prompt, pngs, sentByHand, ...wishes }, job);
      if (outcome === "given-up") return false;
      if (outcome !== "sent") window.bar()?.warn(outcome);
      // Those that waited with it for a reply would take it out of the page again, and the reply as well.
      const hindered = outcome === "send-not-ready";
      if (hindered && (sentByHand || (await isWriting(chat.page).catch(() => false)))) dropQuestions();
      return true;
    },

    async readReply(job: AbortSignal): Promise<AiReadResult["code"]> {
      const page = window.chat();
      if (!page?.alive()) return "fail";
      const here = AbortSignal.any([job, page.place()]);
      return page
        .oneAtATime(() => readHere(page, here))
        .catch((error) => {
          if (here.aborted) return "unconfirmed";
          throw error;
        });
    },
  };
}
