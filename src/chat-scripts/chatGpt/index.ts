/*
 * Entry points through which the host drives one tracker kept on `window`. Installing creates it;
 * focusing, preparing, sending and the status checks pass through to it and give a plain negative
 * answer while it is absent. Copying reads the tracked reply, presses its copy button, and gives
 * the text only if the same turn is still current afterwards.
 */
import type { ChatGptCopyResult, ChatGptScripts, Tracking } from "../../shared/chatScripts.ts";
import { catchCopy } from "../catchCopy.ts";
import { laidOut, only, onOrigin } from "../elements.ts";
import { isGenerating } from "./page.ts";
import { createTracker, type Tracker } from "./tracker.ts";

declare global {
  var __qlChatGptTurn: Tracker | undefined;
}

function chatGptTurnScript(origins: readonly string[]): void {
  // An existing tracker is kept, so installing twice neither doubles its listeners nor loses the
  // send being followed.
  if (window === top && onOrigin(origins)) window.__qlChatGptTurn ??= createTracker();
}

/** The reply as its own copy button gives it: Markdown, with formulas as TeX. */
async function chatGptNativeCopyScript(): Promise<ChatGptCopyResult> {
  const tracker = window.__qlChatGptTurn;
  if (!tracker) return { status: "unconfirmed", reason: "tracker" };
  const reply = tracker.read();
  if (reply.status !== "copyable") return reply;
  const { status, key, images, includeImages, bars, buttons } = reply;
  if (reply.imagesOnly) return { status, key, images, imagesOnly: true };

  // With pictures in hand, a failed text copy is still a copyable result that carries the reason.
  function failure(reason: string, tracking?: Tracking): ChatGptCopyResult {
    const why = { reason, ...(tracking && { tracking }) };
    return images.length > 0
      ? { status, key, images, includeImages, ...why }
      : { status: "unconfirmed", ...why };
  }

  const shown = buttons.filter(laidOut);
  const button = only(buttons) ?? only(shown);
  if (!button) return failure("native-copy-button", { bars, buttons: buttons.length, shown: shown.length });
  try {
    const route = location.pathname;
    const text = await catchCopy(button);
    if (text === undefined) return failure("native-copy-api");
    // The copy takes time, in which the page may have moved on. The pictures are then withheld
    // too, as they belong to the earlier turn.
    if (location.pathname !== route || !tracker.isCurrent(key)) {
      return { status: "unconfirmed", reason: "native-copy-turn-changed" };
    }
    return text === null ? failure("native-copy-no-payload") : { status, key, images, includeImages, text };
  } catch {
    return failure("native-copy-error");
  }
}

export const scripts: ChatGptScripts = {
  chatGptInstall: chatGptTurnScript,
  chatGptFocusComposer: () => window.__qlChatGptTurn?.focusComposer() ?? false,
  chatGptPrepareSend: (draft) => window.__qlChatGptTurn?.prepareSend(draft) ?? null,
  chatGptSendWhenReady: async (id) => window.__qlChatGptTurn?.sendWhenReady(id) ?? { status: "cancelled" },
  chatGptCancelSend: (id) => window.__qlChatGptTurn?.cancelSend(id),
  chatGptIsSendCurrent: (id) => window.__qlChatGptTurn?.isSendCurrent(id) ?? false,
  chatGptIsCurrent: (key) => window.__qlChatGptTurn?.isCurrent(key) ?? false,
  chatGptNativeCopy: chatGptNativeCopyScript,
  chatGptGenerating: isGenerating,
};
