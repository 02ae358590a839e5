import type { AiSendWarning } from "../../shared/ai.ts";
import type { DoubaoSendStatus, ImageWishes } from "../../shared/chatScripts.ts";
import { wait } from "../../shared/wait.ts";
import { chatServices } from "../config/chatServices.ts";
import { before, pause } from "../waits.ts";
import type { ChatPage } from "./chatPage.ts";
import { type PageScript, pageScript } from "./pageScripts.ts";
import { takenIn } from "./paste.ts";
import { chatGptCandidate, doubaoCandidate, type Reading } from "./readers.ts";
import { asRecord } from "./requests.ts";

/** An unknown page doesn't tell when it has taken the pictures in. */
const enterDelayMs = 3000;
/** How long a page may refuse to send because it still takes pictures in. */
const uploadMs = 22_000;
/** Many pictures on a slow network take longer, and then something moves. What still turns after this is no sign. */
const movingMs = 60_000;
/** One that isn't ready for other reasons has less. */
const readyMs = 2000;
export const retryMs = 75;

export interface Question extends ImageWishes {
  prompt: string;
  pngs: Buffer[];
  /** Whether it may take the place of what the input holds; asked at the last moment. */
  mayReplace?(): Promise<boolean>;
}

/**
 * What has become of a question: with a warning it may have gone out, or stands in the page for the person to send.
 * Given up is what nobody wants any more. One that is held up has not touched the page, where a person is writing.
 */
export type Outcome = "sent" | AiSendWarning | "given-up" | "held-up";

/** Whether a reply may come. */
export const isAsked = (outcome: Outcome): boolean => outcome === "sent" || outcome === "send-unconfirmed";

/** The steps in which the kinds of page differ. Any may fail. */
export interface Composer {
  /** Tells whether the input has the focus now. */
  focus: PageScript<boolean>;
  /** Without an input that we know of, the prompt goes wherever the focus is. */
  typesAnywhere?: true;
  /** Between prompt and pictures. */
  prepare?(): Promise<void>;
  /** After the pictures; `ours` is false when another program's text may have come in the place of one. */
  makeReady?(ours: boolean, here: AbortSignal): Promise<void>;
  /** Whether the person has sent it, words and pictures, before its time. */
  isSentByHand?(): Promise<boolean>;
  send(job: AbortSignal): Promise<Outcome>;
  /** The page's script sends nothing from then on; what was pasted stays in the input. */
  cancel?(): Promise<unknown>;
  /** Reads the reply to this very question. */
  read?(): Promise<Reading>;
}

export function chatGptComposer(page: ChatPage, question: Question): Composer {
  const { prompt, pngs, imagesOnly, includeImages } = question;
  let requestId = 0;
  return {
    focus: pageScript("chatGptFocusComposer"),

    async prepare() {
      const request = { prompt, imageCount: pngs.length, imagesOnly, includeImages };
      const id = await page.run(pageScript("chatGptPrepareSend", request));
      if (typeof id !== "number" || !Number.isFinite(id)) throw new Error("The page prepares no question");
      requestId = id;
    },

    async send(job) {
      const sending = page.runPatiently(pageScript("chatGptSendWhenReady", requestId));
      const { status } = asRecord(await before(job, sending));
      if (status === "sent" || status === "handled-manually") return "sent";
      return status === "clicked-unconfirmed" ? "send-unconfirmed" : "send-not-ready";
    },

    cancel: () => page.run(pageScript("chatGptCancelSend", requestId)),
    read: () => chatGptCandidate(page, requestId),
  };
}

export function doubaoComposer(page: ChatPage, question: Question, draftId: string): Composer {
  const { origins } = chatServices.doubao;
  const { prompt, pngs, includeImages, imagesOnly } = question;
  const draft = { draftId, images: pngs.length, prompt, mode: { includeImages, onlyImages: imagesOnly } };

  /** Tries for as long as the page takes the pictures in, and a little longer. */
  async function succeeds(step: PageScript<DoubaoSendStatus>, signal: AbortSignal): Promise<boolean> {
    const latest = performance.now() + uploadMs;
    let end = performance.now() + readyMs;
    for (;;) {
      const status = await before(signal, page.runPatiently(step));
      if (status === "ready" || status === "clicked") return true;
      if (status === "uploading") end = Math.min(latest, performance.now() + readyMs);
      else if (status !== "not-ready") return false;
      if (performance.now() >= end) return false;
      await pause(retryMs, signal);
    }
  }

  return {
    focus: pageScript("doubaoFocusDraft", origins, draftId),

    async makeReady(_ours, here) {
      if (!(await succeeds(pageScript("doubaoDraftState", origins, draft), here)))
        throw new Error("The page isn't ready to send it");
    },

    send: async (job) =>
      (await succeeds(pageScript("doubaoSend", origins, draft), job)) ? "sent" : "send-not-ready",

    cancel: () => page.run(pageScript("doubaoEndDraft", draftId)),
    read: () => doubaoCandidate(page, draftId),
  };
}

export function genericComposer(page: ChatPage): Composer {
  /** Words and pictures stood in the page's input before they were sent. */
  let seen = false;
  let hasForeignPicture = false;
  let isPasted = false;

  return {
    focus: pageScript("focusChatInput"),
    typesAnywhere: true,

    async prepare() {
      const pictures = await page.runPatiently(pageScript("noteComposer"));
      hasForeignPicture = page.hasKept(Array.isArray(pictures) ? pictures.length : 0);
    },

    isSentByHand: async () => isPasted && asRecord(await page.run(pageScript("pastedDraft"))).sent === true,

    async makeReady(ours, here) {
      isPasted = true;
      if (!(await takenIn(page, "", enterDelayMs, here)) || !ours)
        throw new Error("It may hold a foreign text");
      if (hasForeignPicture) throw new Error("It also holds a picture of an earlier question");
      const latest = performance.now() + movingMs;
      for (let end = performance.now() + uploadMs; ; await pause(retryMs, here)) {
        const { whole, uploading, blocked, edited, sent } = asRecord(
          await before(here, page.runPatiently(pageScript("pastedDraft"))),
        );
        if (edited === true) throw new Error("A person has gone on writing in it");
        if (sent === true) throw new Error("A person has sent it");
        // Some show it late that they have begun to answer the question before.
        const generating = await before(here, page.runPatiently(pageScript("genericGenerating")));
        seen = whole === true;
        const now = performance.now();
        if ((uploading === true || generating !== false) && now < latest) end = now + uploadMs;
        else if (generating !== false) throw new Error("The page is still writing a reply");
        else if (blocked !== true) return;
        else if (now >= end) throw new Error("The page doesn't come to an end with the pictures");
      }
    },

    /** Nothing takes the key back, so the end of the job changes nothing here. */
    async send() {
      page.tapKey("Return");
      // Some take no Return while a picture is on its way.
      for (const end = performance.now() + readyMs; performance.now() < end; await wait(retryMs)) {
        const isGone = (await page.runPatiently(pageScript("holdsDraft"))) === false;
        if (isGone) return seen ? "sent" : "send-unconfirmed";
      }
      return "send-unconfirmed";
    },
  };
}
