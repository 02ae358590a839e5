/*
 * Gathers the draft, send and read functions in one table for the host. Calls that are given
 * origins do their work only on a page of one of these, and otherwise answer false or
 * "wrong-page". The tickets checked here are issued by a read.
 */
import type { DoubaoScripts } from "../../shared/chatScripts.ts";
import { onOrigin } from "../elements.ts";
import { isGenerating } from "./page.ts";
import { doubaoReadTrackedReply } from "./read.ts";
import { doubaoDraftState, doubaoFocusDraftScript, doubaoSendWithReplyTracking, endDraft } from "./send.ts";

export const scripts: DoubaoScripts = {
  doubaoFocusDraft: (origins, draftId) => onOrigin(origins) && doubaoFocusDraftScript(draftId),
  doubaoDraftState: (origins, draft) => (onOrigin(origins) ? doubaoDraftState(draft) : "wrong-page"),
  doubaoSend: async (origins, draft) =>
    onOrigin(origins) ? doubaoSendWithReplyTracking(draft) : "wrong-page",
  doubaoEndDraft: endDraft,
  doubaoRead: async (origins, draftId) =>
    onOrigin(origins) ? doubaoReadTrackedReply(draftId) : { status: "wrong-page" },
  doubaoIsCurrent: (ticket) => window.__qlDoubaoCopy?.current(ticket) ?? false,
  doubaoGenerating: isGenerating,
};
