import type { AiAskRequest, AiReadResult } from "../../shared/ai.ts";
import type { ImageWishes } from "../../shared/chatScripts.ts";
import { before, withTimeLimit } from "../waits.ts";
import { pageKind } from "./addresses.ts";
import type { ChatPage } from "./chatPage.ts";
import type { Outcome, Question } from "./composers.ts";
import { decodePictures } from "./paste.ts";
import type { Publisher } from "./publisher.ts";
import {
  answersAnew,
  chatGptCandidate,
  doubaoCandidate,
  genericCandidate,
  nothingShown,
  type Peek,
  peek,
  type Reading,
  samePeek,
} from "./readers.ts";
import { resolveReplyImages } from "./replyImages.ts";
import type { Send } from "./send.ts";
import { createTurns } from "./turns.ts";
import type { AiWindow, OpenChat } from "./window.ts";
import type { Work } from "./work.ts";

/** How long a question waits for its turn, whatever keeps it. Some models think for a minute before they write. */
const longestTurnMs = 3 * 60_000;

/** The classroom's two steps, both in sight of the teacher: the question goes out, and on a press its reply comes back. */
export function createClassroomFlows(
  window: AiWindow,
  send: Send,
  publisher: Publisher,
  { dropQuestions }: Pick<Work, "dropQuestions">,
) {
  const turns = createTurns();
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
    const code = await publisher.publish({ ...reply, current }, images);
    if (code === "done" || code === "partial") turns.noteCopied();
    return code;
  }

  async function put(chat: OpenChat, question: Question, job: AbortSignal): Promise<Outcome> {
    const { page, portal } = chat;
    const { includeImages, imagesOnly } = question;
    if (!(await before(job, page.oneAtATime(page.dropLeftovers)))) return "given-up";
    const seen = pageKind(portal) === "generic" ? await before(job, peek(page, false)) : null;
    async function mayReplace(): Promise<boolean> {
      if (await turns.holdsDraft(page).catch(() => false)) return false;
      if (seen) [earlier, latest, between] = [wishesFor(seen), { includeImages, imagesOnly }, seen];
      return true;
    }
    return turns.take(page, async () => (await send(chat, { ...question, mayReplace }, job)).outcome);
  }

  return {
    /** As soon as a question is asked; the signal ends with the choice of its model. */
    noteQuestion: (portal: AbortSignal) => turns.noteQuestion(window.chat(), portal),

    /** False when there is no page to ask. What becomes of the question in the page is for the bar to say. */
    async sendAsk(ask: AiAskRequest, job: AbortSignal): Promise<boolean> {
      const chat = await window.openSelected(job);
      const pngs = decodePictures([ask.pngBase64]);
      if (!pngs || !chat.page.url()) return false;
      const { prompt, pasteImages: includeImages, imagesOnly } = ask;
      const outcome = await withTimeLimit(longestTurnMs, async (time) => {
        let outcome: Outcome = "held-up";
        while (outcome === "held-up") {
          if (await turns.waitForTurn(chat.page, window.isShown, time, job)) {
            outcome = await put(chat, { prompt, pngs, includeImages, imagesOnly }, job);
          } else {
            // Most of those behind it would wait in vain as well.
            dropQuestions();
            outcome = "send-not-ready";
          }
        }
        return outcome;
      });
      if (outcome === "given-up") return false;
      if (outcome !== "sent") window.bar()?.warn(outcome);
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
