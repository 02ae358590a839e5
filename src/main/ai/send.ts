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
import { pastePictures, pastePrompt } from "./paste.ts";
import type { OpenChat } from "./window.ts";

export const focusDelayMs = 320;
/** A page that has only just loaded may still be building its input, or send itself on. */
const inputMs = 5000;

const composers = { chatgpt: chatGptComposer, doubao: doubaoComposer, generic: genericComposer };

/** Tells whether an input has the focus; fails where the question can't be written at all. */
async function focusInput(
  { page, portal }: OpenChat,
  composer: Composer,
  job: AbortSignal,
): Promise<boolean> {
  page.focus();
  await pause(focusDelayMs, job);
  await before(job, page.injectScripts());
  for (const end = performance.now() + inputMs; performance.now() < end; await pause(retryMs, job)) {
    if (!page.serves(portal)) throw new Error("Another page has come");
    if ((await before(job, page.confirms(composer.focus))) && !page.isLeaving()) return true;
  }
  const answers = await before(job, page.answers());
  if (!composer.typesAnywhere || !answers || page.isLeaving()) throw new Error("The page has no input");
  return false;
}

export type Send = ReturnType<typeof createSender>;

export function createSender() {
  let drafts = 0;

  /** Puts prompt and pictures into the chat page as a person would, by the clipboard, and sends them. */
  return async function send(chat: OpenChat, question: Question, job: AbortSignal) {
    const { page } = chat;
    drafts += 1;
    const composer: Composer = composers[pageKind(page.url())](page, question, `ql${drafts}`);
    // Each step fails as soon as the page moves on or hangs, or the job ends. The question stands as far as it got.
    let outcome: Outcome = "send-not-ready";
    try {
      const focused = await focusInput(chat, composer, job);
      const here = AbortSignal.any([job, page.place()]);
      await pastePrompt(page, question.prompt, focused, here);
      await composer.prepare?.();
      const ours = await pastePictures(page, question.pngs, here);
      await composer.makeReady?.(ours, here);
      here.throwIfAborted();
      outcome = "send-unconfirmed";
      outcome = await composer.send(job);
    } catch (error) {
      if (!job.aborted)
        console.warn("[ai] a question wasn't sent:", error instanceof Error ? error.message : error);
    } finally {
      void composer.cancel?.().catch(() => {});
    }
    if (outcome === "sent") page.noteSent();
    return { outcome: job.aborted ? "given-up" : outcome, read: composer.read };
  };
}
