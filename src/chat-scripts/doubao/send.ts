import type { DoubaoDraft, DoubaoSendStatus } from "../../shared/chatScripts.ts";
import { calm } from "../calm.ts";
import { all, inputText, normalized, only, reachable } from "../elements.ts";
import { holdSend } from "../holdSend.ts";
import type { Draft } from "./globals.ts";
import { markup } from "./markup.ts";
import { chatAddress, composerInput, doubaoMeetingReplySnapshot, isGenerating } from "./page.ts";

/** Enough for ten pictures, with each of which the page is busy for seconds. */
const draftLifeMs = 120_000;
/** A page that hung gets to a send late; if that was given up, the end of its draft comes right behind. */
const cancelMs = 100;

/** Focuses the composer and opens a draft, which counts the pictures pasted into it. */
export function doubaoFocusDraftScript(draftId: string): boolean {
  const root = only(all(document, markup.composerRoot).filter(reachable));
  const input = root && composerInput(root);
  if (!root || !input || input.matches(":disabled,[readonly]")) return false;
  input.focus();
  if (!root.contains(document.activeElement)) return false;

  window.__qlDoubaoDraft?.listener.abort();
  const draft: Draft = {
    id: draftId,
    images: 0,
    listener: new AbortController(),
    address: chatAddress(),
    root,
  };
  window.__qlDoubaoDraft = draft;
  const count = ({ isTrusted, target, clipboardData }: ClipboardEvent) => {
    if (!isTrusted || !(target instanceof Element) || target.closest(markup.composerRoot) !== root) return;
    const items = [...(clipboardData?.items ?? [])];
    draft.images += items.filter(({ kind, type }) => kind === "file" && type.startsWith("image/")).length;
  };
  addEventListener("paste", count, { capture: true, signal: draft.listener.signal });
  holdSend(input, draft.listener.signal);
  setTimeout(() => draft.listener.abort(), draftLifeMs);
  return true;
}

export function endDraft(draftId: string): void {
  if (window.__qlDoubaoDraft?.id === draftId) window.__qlDoubaoDraft.listener.abort();
}

/** The button that sends the draft, or why it can't be pressed yet. */
function buttonFor({ draftId, images, prompt }: DoubaoDraft): HTMLElement | DoubaoSendStatus {
  const draft = window.__qlDoubaoDraft;
  if (draft?.id !== draftId || draft.address !== chatAddress()) return "wrong-draft";
  if (draft.listener.signal.aborted || !draft.root.isConnected) return "wrong-draft";
  const input = composerInput(draft.root);
  if (draft.images < images || (prompt && (!input || inputText(input) !== normalized(prompt))))
    return "not-ready";
  const button = only(all(document, markup.send).filter(reachable));
  if (!button || button.matches(markup.disabled))
    return images > 0 && !isGenerating() ? "uploading" : "not-ready";
  return button;
}

export function doubaoDraftState(draft: DoubaoDraft): DoubaoSendStatus {
  const button = buttonFor(draft);
  return typeof button === "string" ? button : "ready";
}

function doubaoSendButtonScript(draft: DoubaoDraft): DoubaoSendStatus {
  const button = buttonFor(draft);
  if (typeof button === "string") return button;
  endDraft(draft.draftId);
  button.click();
  return "clicked";
}

/** Notes what the page shows before Send is pressed, by which the reply is later told from older ones. */
export async function doubaoSendWithReplyTracking(draft: DoubaoDraft): Promise<DoubaoSendStatus> {
  await calm(cancelMs);
  const blocks = all(document, markup.block);
  const replies = all(document, markup.reply);
  const path = chatAddress();
  const baseline = doubaoMeetingReplySnapshot();
  const status = doubaoSendButtonScript(draft);
  if (status === "clicked") {
    window.__qlDoubaoPreviousReplies = new WeakSet(replies);
    window.__qlDoubaoTurn = {
      id: draft.draftId,
      path,
      mode: draft.mode,
      baseline,
      blocks: new WeakSet(blocks),
      hadBlocks: blocks.length > 0,
    };
  }
  return status;
}
