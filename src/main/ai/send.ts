import { ClipboardItem, clipboard, nativeImage } from "electron";
import type { AiSendWarning } from "../../shared/ai.ts";
import type { ImageWishes } from "../../shared/chatScripts.ts";
import { chatServices } from "../config/chatServices.ts";
import { pageKind, reachedPortal } from "./addresses.ts";
import type { ChatPage } from "./chatPage.ts";
import { type PageScript, pageScript } from "./pageScripts.ts";
import { asRecord } from "./requests.ts";
import type { OpenChat } from "./window.ts";
import { hold, type Wanted, type Work, whileWanted } from "./work.ts";

export const focusDelayMs = 320;
/** A page that has only just loaded may still be building its input. */
const inputMs = 5000;
const retryMs = 75;
const imageDelayMs = 800;
/** An unknown page doesn't tell when it has taken the pictures in. */
const enterDelayMs = 3000;
/** A page that still takes pictures in may be too busy to answer, or not ready to send. */
const uploadMs = 22_000;
/** One that isn't ready for other reasons has less. */
const readyMs = 2000;
const pulseMs = 500;

interface Message extends ImageWishes {
  prompt: string;
  pngs: Buffer[];
  /** The meeting's explain: nobody sees the bar, so only a send that the page confirms counts. */
  meeting: boolean;
}

/** By which the page knows the reply to this very send. */
type Sent =
  { kind: "chatgpt"; requestId: number } | { kind: "doubao"; draftId: string } | { kind: "generic" };

/** Null when one of them is no picture. Done before the paste, since a page waits only so long for its draft. */
export function decodePictures(base64: string[]): Buffer[] | null {
  const pngs: Buffer[] = [];
  for (const text of base64) {
    const bytes = Buffer.from(text, "base64");
    const image = nativeImage.createFromBuffer(bytes);
    if (image.isEmpty()) return null;
    pngs.push(bytes.toString("latin1", 1, 4) === "PNG" ? bytes : image.toPNG());
  }
  return pngs;
}

/** Empty without a text, where the clipboard may also refuse. Windows may give line ends of its own. */
const copiedText = () =>
  clipboard.readText().then(
    (text) => text.replaceAll("\r\n", "\n"),
    () => "",
  );

interface Paste {
  page: ChatPage;
  message: Message;
  /** Still wanted, wherever the page has moved. */
  wanted: Wanted;
  /** Still wanted, and in the document that has the focus. */
  here: Wanted;
  warn(warning: AiSendWarning): void;
}

/** The steps in which the kinds of page differ. */
interface Composer {
  /** Tells whether the input has the focus now. */
  focus: PageScript<boolean>;
  /** Without an input that we know of, the prompt goes wherever the focus is. */
  typesAnywhere?: true;
  /** Between prompt and pictures; null ends the paste. */
  prepare(): Promise<Sent | null>;
  send(): Promise<boolean>;
  cancel(): void;
}

/** Looks again and again until it is so. */
async function comesTrue(look: () => Promise<boolean>, ms: number, here: Wanted): Promise<boolean> {
  const end = performance.now() + ms;
  while (!(await look())) {
    if (performance.now() >= end || !(await hold(retryMs, here))) return false;
  }
  return true;
}

/** Waits for a page that is busy with pictures, but not for one that hangs. */
async function runPatiently({ page, wanted }: Paste, script: PageScript<unknown>): Promise<unknown> {
  let open = true;
  const waits = () => open && wanted() && page.responsive();
  /** Whether it still answers shows only when it is asked. */
  async function keepAsking(): Promise<void> {
    while (await hold(pulseMs, waits)) await page.answers();
  }
  void keepAsking();
  try {
    return await whileWanted(page.run(script, uploadMs), waits);
  } finally {
    open = false;
  }
}

/**
 * The page's time to take in what was pasted. It reads the clipboard only when it comes to the paste, so a busy page
 * has to answer first.
 */
async function takeIn(paste: Paste, ms: number): Promise<boolean> {
  const { here } = paste;
  if (!(await hold(pulseMs, here))) return false;
  const answered = await runPatiently(paste, { text: "true" }).catch(() => false);
  return answered === true && hold(ms - pulseMs, here);
}

function chatGptComposer(paste: Paste): Composer {
  const { page, message, wanted, warn } = paste;
  const { prompt, pngs, imagesOnly, includeImages, meeting } = message;
  let requestId = 0;
  return {
    focus: pageScript("chatGptFocusComposer"),

    async prepare() {
      const request = { prompt, imageCount: pngs.length, imagesOnly, includeImages };
      const id = await page.run(pageScript("chatGptPrepareSend", request)).catch(() => null);
      if (typeof id !== "number" || !Number.isFinite(id)) return null;
      requestId = id;
      return { kind: "chatgpt", requestId };
    },

    async send() {
      const sending = runPatiently(paste, pageScript("chatGptSendWhenReady", requestId));
      const answer = asRecord(await sending.catch(() => null));
      const status = typeof answer.status === "string" ? answer.status : "clicked-unconfirmed";
      if (status === "sent" || status === "handled-manually") page.noteSent();
      if (!wanted() || status === "cancelled") return false;
      if (meeting || status === "sent") return status === "sent";
      if (status === "handled-manually") return true;
      const clicked = status === "clicked-unconfirmed";
      warn(clicked ? "send-unconfirmed" : "send-not-ready");
      return clicked && page.responsive();
    },

    cancel: () => page.run(pageScript("chatGptCancelSend", requestId)).catch(() => {}),
  };
}

function doubaoComposer(paste: Paste, draftId: string): Composer {
  const { page, message, here, warn } = paste;
  const { origins } = chatServices.doubao;
  const { prompt, pngs, includeImages, imagesOnly } = message;
  const draft = { draftId, images: pngs.length, prompt, mode: { includeImages, onlyImages: imagesOnly } };
  return {
    focus: pageScript("doubaoFocusDraft", origins, draftId),
    prepare: async () => ({ kind: "doubao", draftId }),

    async send() {
      const latest = performance.now() + uploadMs;
      let end = performance.now() + readyMs;
      const press = () => runPatiently(paste, pageScript("doubaoSend", origins, draft)).catch(() => "failed");
      let status = await press();
      while (status === "uploading" || status === "not-ready") {
        if (status === "uploading") end = Math.min(latest, performance.now() + readyMs);
        if (performance.now() >= end || !(await hold(retryMs, here))) break;
        status = await press();
      }
      if (status === "clicked") {
        page.noteSent();
        return true;
      }
      if (here()) warn(status === "failed" ? "send-unconfirmed" : "send-not-ready");
      return false;
    },

    cancel: () => page.run(pageScript("doubaoEndDraft", draftId)).catch(() => {}),
  };
}

function genericComposer(paste: Paste): Composer {
  const { page, here, warn } = paste;
  return {
    focus: pageScript("focusChatInput"),
    typesAnywhere: true,
    prepare: async () => ({ kind: "generic" }),

    async send() {
      // Words on the clipboard are another program's, and may have come in the place of the picture.
      const free = (await takeIn(paste, enterDelayMs)) && (await copiedText()) === "";
      const generating =
        !free || (await runPatiently(paste, pageScript("genericGenerating")).catch(() => true));
      if (!here()) return false;
      if (generating) {
        warn("send-not-ready");
        return false;
      }
      page.tapKey("Return");
      // Some take no Return while a picture is on its way.
      const isGone = async () => !(await page.confirms(pageScript("holdsDraft")));
      if (await comesTrue(isGone, readyMs, here)) page.noteSent();
      else if (here()) warn("send-unconfirmed");
      return true;
    },

    cancel() {},
  };
}

/** In the place of whatever the focused input held. */
async function pastePrompt(paste: Paste, focused: boolean): Promise<boolean> {
  const { page, message, here } = paste;
  if (focused) page.selectAll();
  await clipboard.writeText(message.prompt);
  if (!here()) return false;
  page.paste();
  return takeIn(paste, imageDelayMs);
}

async function pastePictures(paste: Paste): Promise<boolean> {
  const { page, message, here } = paste;
  for (const [index, png] of message.pngs.entries()) {
    if (index > 0 && !(await takeIn(paste, imageDelayMs))) return false;
    const picture = new Blob([new Uint8Array(png)], { type: "image/png" });
    await clipboard.write([new ClipboardItem({ "image/png": picture })]);
    if (!here()) return false;
    page.pastePicture();
  }
  return here();
}

export type PasteAndSend = (chat: OpenChat, message: Message, wanted: Wanted) => Promise<Sent | null>;

/** Puts prompt and pictures into the chat page as a person would, by the clipboard, and sends them. */
export function createSender(work: Work, showWarning: (warning: AiSendWarning) => void): PasteAndSend {
  let drafts = 0;

  return async ({ page, portal }, message, stillWanted) => {
    const wanted = () => stillWanted() && page.alive();
    // Until it has built its input, a page may still send itself on.
    let stays: Wanted = () => reachedPortal(page.url(), portal);
    const here = () => wanted() && stays();
    if (!here()) return null;
    const paste: Paste = { page, message, wanted, here, warn: message.meeting ? () => {} : showWarning };
    const notReady = () => {
      if (here()) paste.warn("send-not-ready");
      return null;
    };

    page.focus();
    if (!(await hold(focusDelayMs, here))) return null;
    await page.injectScripts();
    if (!here()) return null;

    drafts += 1;
    const composers = { chatgpt: chatGptComposer, doubao: doubaoComposer, generic: genericComposer };
    const composer = composers[pageKind(page.url())](paste, `ql${drafts}`);
    const hasFocus = async () => (await page.confirms(composer.focus)) && !page.isLeaving();
    const focused = await comesTrue(hasFocus, inputMs, here);
    const ready = focused || (composer.typesAnywhere && (await page.answers()));
    if (!ready || page.isLeaving()) return notReady();
    stays = page.stays();
    if (!(await pastePrompt(paste, focused))) return notReady();
    // Another program has copied something, which the page may have got instead.
    const isForeign = focused && (await copiedText()) !== message.prompt;
    if (isForeign && !(await pastePrompt(paste, focused))) return notReady();

    const sent = await composer.prepare();
    if (!sent) return notReady();
    const active = { wanted, cancel: composer.cancel };
    const steps = async () => (await pastePictures(paste)) && composer.send();
    return (await work.sending(active, steps)) ? sent : null;
  };
}
