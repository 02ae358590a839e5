import type { AiBarCopy, AiCaptureRect, AiReply } from "../../../../shared/ai.ts";
import type { BoardApi } from "../../../../shared/channels.ts";
import { createJobQueue } from "../../../../shared/jobQueue.ts";
import { defaultCatalog, selectedModel } from "../../ai/models.ts";
import { text } from "../../language.ts";
import { pictureBoard } from "../../ui/asides.ts";
import { createFailure, notify } from "../../ui/notice.ts";
import { wantAi } from "../../ui/prompt.ts";
import { createAiModels } from "./modelDialog.ts";
import { type AiSessionHost, nothingPlaced, placeAiReply } from "./placement.ts";
import { copiesImages, imagesOnly, promptFor, type SnipChoice } from "./prompts.ts";
import { createSnip, type Snip } from "./snip.ts";

export interface AiSession {
  /** Starts a snip with a menu, or cancels the one that runs. */
  toolbar(): void;
  /** Cancels a snip, else hides the AI window, else starts a snip that asks at once. */
  shortcut(): void;
  openModels(): void;
  hasUi(): boolean;
  /** Ends a snip and closes the model dialog. */
  closeUi(): void;
  /** After a change of the language or of the window's size. */
  apply(): void;
  snipping(): boolean;
  takesHid: Snip["takes"];
  feedHid: Snip["feed"];
  dropHid: Snip["drop"];
}

const words = { title: "window.ai_answer", beside: "works" } as const;

export const tellAiUnavailable = (tell: typeof notify = notify) =>
  tell("message.ai_answer_webview_fail", words);

/** The road of a question on this page: from the snip to the host, and from the host's reply onto the board. */
export function createAi(api: BoardApi, host: AiSessionHost): AiSession {
  const queue = createJobQueue();
  const failure = createFailure();
  const later = (job: () => Promise<void> | void) =>
    void queue(job).catch((error) => console.error("[ai]", error));
  /** The AI window was hidden for the snip that runs. */
  let restore = false;

  function takeRestore(): boolean {
    const was = restore;
    restore = false;
    return was;
  }

  const models = createAiModels(api);
  const snip = createSnip({
    async onBegin() {
      restore = false;
      const shown = await api.aiShown();
      if (!snip.active()) return;
      restore ||= shown;
      // Also while a notice keeps it away, or it would lie over the snip as soon as that lets it go.
      await api.aiHide();
      wantAi();
    },
    onTap() {
      restore = false;
      later(openWindow);
    },
    onCapture(rect, choice) {
      const wasShown = takeRestore();
      later(() => capture(rect, choice, wasShown));
    },
    onCancel() {
      if (takeRestore()) later(openWindow);
    },
  });

  async function labels(): Promise<AiBarCopy> {
    const model = selectedModel(await api.aiCatalog().catch(() => defaultCatalog));
    return {
      title: `${text("toolbar.ai_answer_title")}-${model.name}`,
      paste: text("ai_answer.paste_to_canvas"),
      hint: text("ai_answer.paste_to_canvas_hint"),
      done: text("ai_answer.paste_to_canvas_done"),
      emptyText: text("ai_answer.paste_to_canvas_empty"),
      emptyImages: text("ai_answer.paste_to_canvas_empty_images"),
      generating: text("ai_answer.web_reply_generating"),
      unconfirmed: text("ai_answer.web_reply_unconfirmed"),
      partial: text("ai_answer.web_images_partial"),
      sendNotReady: text("ai_answer.chatgpt_send_not_ready"),
      sendUnconfirmed: text("ai_answer.chatgpt_send_unconfirmed"),
    };
  }

  /** No later press waits for the answer, which comes only with the chat page. */
  async function openWindow(): Promise<void> {
    void expectPage(api.aiOpen(await labels()));
  }

  /** The answer to a question comes late, too. */
  async function expectPage(answer: Promise<boolean>): Promise<void> {
    if (!(await answer.catch(() => false))) await tellAiUnavailable(failure.tell);
  }

  async function capture(rect: AiCaptureRect, choice: SnipChoice, wasShown: boolean): Promise<void> {
    const pngBase64 = await pictureBoard(() => api.aiCapture(rect));
    if (!pngBase64) {
      if (wasShown) await openWindow();
      void failure.tell("message.screen_capture_failed", words);
      return;
    }
    const ask = {
      pngBase64,
      prompt: promptFor(choice),
      pasteImages: copiesImages(choice),
      imagesOnly: imagesOnly(choice),
      copy: await labels(),
    };
    void expectPage(api.aiAsk(ask));
  }

  async function place(reply: AiReply): Promise<void> {
    const result = await placeAiReply(host, reply, () => api.aiReplyCurrent(reply.id)).catch((error) => {
      console.error("[ai] the reply wasn't placed", error);
      return nothingPlaced;
    });
    await api.aiReplyPlaced(reply.id, result).catch(() => {});
  }

  /** Cancels the snip that runs. One that still waits its turn isn't seen, so another press doesn't take it back. */
  function press(begin: () => Promise<void>): void {
    failure.forget();
    if (snip.active()) snip.cancel();
    else later(begin);
  }

  function dismissSnip(): void {
    restore = false;
    snip.dismiss();
  }

  api.onAiReply((reply) => void place(reply));

  return {
    toolbar: () =>
      press(async () => {
        await models.leave();
        snip.start("confirm");
      }),
    shortcut: () =>
      press(async () => {
        await models.leave();
        if (await api.aiShown()) await api.aiHide();
        else snip.start("now");
      }),
    openModels: () =>
      later(() => {
        dismissSnip();
        models.open();
      }),
    hasUi: () => snip.active() || models.isOpen(),
    closeUi() {
      dismissSnip();
      models.close();
    },
    apply() {
      snip.apply();
      models.apply();
    },
    snipping: snip.active,
    takesHid: snip.takes,
    feedHid: snip.feed,
    dropHid: snip.drop,
  };
}
