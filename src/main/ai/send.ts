import { before, pause } from "../waits.ts";
import { pageKind } from "./addresses.ts";
import {
  type Composer,
  chatGptComposer,
  doubaoComposer,
  genericComposer,
  type Outcome,
  type Question,
  retryMs,
} from "./composers.ts";
import type { PageScript } from "./pageScripts.ts";
import { pastePictures, pastePrompt } from "./paste.ts";
import type { OpenChat } from "./window.ts";

const focusDelayMs = 320;
/** A page that has only just loaded may still be building its input, or send itself on. */
const inputMs = 5000;

const composers = { chatgpt: chatGptComposer, doubao: doubaoComposer, generic: genericComposer };

/** Tells whether an input has the focus; fails where the question can't be written at all. */
async function focusInput(
  { page, portal }: OpenChat,
  { focus, typesAnywhere }: Composer,
  job: AbortSignal,
): Promise<boolean> {
  const reach = async (script: PageScript<unknown>) =>
    page.serves(portal) && (await before(job, page.confirms(script))) && page.serves(portal);
  for (const end = performance.now() + inputMs; performance.now() < end; await pause(retryMs, job)) {
    if (await reach(focus)) return true;
  }
  if (!typesAnywhere || !(await reach({ text: "true" }))) throw new Error("There is no page to write into");
  return false;
}

export type Send = ReturnType<typeof createSender>;

/** The keyboard stays with somebody who is typing on the board. */
export function createSender(isTyping: () => Promise<boolean>) {
  let drafts = 0;

  /**
   * Puts prompt and pictures into the chat page as a person would, by the clipboard, and sends them. Each step fails as
   * soon as the page moves on or hangs, or the job ends; then the question stands in the page as far as it got. While
   * the page takes it in, the reply that is there can still be read.
   */
  return async function send(chat: OpenChat, question: Question, job: AbortSignal) {
    const { page, portal } = chat;
    drafts += 1;
    const composer: Composer = composers[pageKind(portal)](page, question, `ql${drafts}`);
    let outcome = "send-not-ready" as Outcome;
    async function write() {
      if (!page.responsive()) throw new Error("The page hangs");
      if (!(await before(job, isTyping()))) page.focus();
      await pause(focusDelayMs, job);
      await before(job, page.injectScripts());
      if (question.mayReplace && !(await before(job, question.mayReplace()))) {
        outcome = "held-up";
        throw new Error("A person is writing there");
      }
      const focused = await focusInput(chat, composer, job);
      const here = AbortSignal.any([job, page.place()]);
      await pastePrompt(page, question.prompt, focused, here);
      await composer.prepare?.();
      return { here, ours: await pastePictures(page, question.pngs, here) };
    }
    async function finish(here: AbortSignal) {
      here.throwIfAborted();
      // From here on it may have gone out.
      outcome = "send-unconfirmed";
      outcome = await composer.send(job);
    }
    try {
      const { here, ours } = await page.oneAtATime(write);
      await composer.makeReady?.(ours, here);
      await page.oneAtATime(() => finish(here));
    } catch (error) {
      if (job.aborted) outcome = "given-up";
      else if (await composer.isSentByHand?.().catch(() => false)) outcome = "sent";
      else console.warn("[ai] a question wasn't sent:", error instanceof Error ? error.message : error);
    } finally {
      // What is still in the input is the person's to send.
      void composer.cancel?.().catch(() => {});
    }
    if (outcome === "sent") page.noteSent();
    return { outcome, read: composer.read };
  };
}
