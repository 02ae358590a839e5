import type { AiAskRequest, AiReadResult } from "../../shared/ai.ts";
import type { ImageWishes } from "../../shared/chatScripts.ts";
import { pageKind } from "./addresses.ts";
import type { ChatPage } from "./chatPage.ts";
import type { Publisher } from "./publisher.ts";
import { chatGptCandidate, doubaoCandidate, genericCandidate, type Reading } from "./readers.ts";
import { resolveReplyImages } from "./replyImages.ts";
import { decodePictures, type PasteAndSend } from "./send.ts";
import type { AiWindow } from "./window.ts";
import type { Wanted } from "./work.ts";

/** The classroom's two steps, both in sight of the teacher: the question goes out, and on a press its reply comes back. */
export function createClassroomFlows(window: AiWindow, pasteAndSend: PasteAndSend, publisher: Publisher) {
  /** Of the last question that was sent; the services' own scripts keep them with each turn. */
  let lastWishes: ImageWishes = { includeImages: false, imagesOnly: false };

  function read(page: ChatPage): Promise<Reading> {
    const kind = pageKind(page.url());
    if (kind === "chatgpt") return chatGptCandidate(page);
    return kind === "doubao" ? doubaoCandidate(page) : genericCandidate(page, lastWishes);
  }

  return {
    async sendAsk({ copy, prompt, pngBase64, pasteImages, imagesOnly }: AiAskRequest, wanted: Wanted) {
      if (!wanted()) return false;
      const [chat] = await Promise.all([window.openSelected(wanted), window.show(copy)]);
      const pngs = wanted() && (await chat.page.dropLeftovers()) && decodePictures([pngBase64]);
      if (!pngs) return false;
      window.showUnlessHeld();
      const wishes = { includeImages: pasteImages, imagesOnly };
      const sent = await pasteAndSend(chat, { prompt, pngs, meeting: false, ...wishes }, wanted);
      if (sent) lastWishes = wishes;
      return sent !== null;
    },

    async readReply(wanted: Wanted): Promise<AiReadResult["code"]> {
      const page = window.chat();
      if (!page?.alive()) return "fail";
      const stays = page.stays();
      const here = () => wanted() && page.alive() && stays();
      await page.injectScripts();
      if (!here()) return "unconfirmed";

      const { status, reply } = await read(page);
      if (status === "generating") return "generating";
      if (!reply) return status === "no-images" ? "empty-images" : "unconfirmed";
      const current = async () => here() && (await reply.current()) && here();
      if (!(await current())) return "unconfirmed";
      const images = await resolveReplyImages(page, reply.sources, here);
      if (!(await current())) return "unconfirmed";
      return publisher.publish({ ...reply, current }, images);
    },
  };
}
