/*
 * Reads the latest reply and ties it to the send that asked for it. The turn kept on `window`
 * remembers the first block that appeared after the send, and only a block with a usable copy
 * button goes on to the copy step. That step rules out old replies, issues a ticket, and collects
 * pictures and text; the host can check the ticket afterwards.
 */
import type { DoubaoMode, DoubaoReadResult } from "../../shared/chatScripts.ts";
import { catchCopy } from "../catchCopy.ts";
import { last, only } from "../elements.ts";
import type { SentTurn } from "./globals.ts";
import { markup } from "./markup.ts";
import {
  chatAddress,
  copyButtons,
  doubaoMeetingReplySnapshot,
  isGenerating,
  latestReply,
  replyImages,
  shown,
} from "./page.ts";

/** The host asks by the ticket whether this is still the page's latest reply. Each ticket outdates the one before. */
function issueTicket(reply: Element) {
  const address = chatAddress();
  const copy = {
    ticket: (window.__qlDoubaoCopy?.ticket ?? 0) + 1,
    // Element, address and ticket must all be the same. latestReply gives nothing during
    // generation, so the answer is false while another reply is being written.
    current: (id: number): boolean =>
      id === copy.ticket &&
      window.__qlDoubaoCopy === copy &&
      chatAddress() === address &&
      latestReply() === reply,
  };
  window.__qlDoubaoCopy = copy;
  return copy;
}

async function doubaoCopyReplyScript(mode: DoubaoMode, baseline: string | null): Promise<DoubaoReadResult> {
  const reply = latestReply();
  if (!reply) return { status: "no-current-reply" };
  if (baseline !== null) {
    // The set knows old replies by element, the snapshot by content, which still works when the
    // page has replaced the elements.
    const old =
      window.__qlDoubaoPreviousReplies?.has(reply) || doubaoMeetingReplySnapshot(reply) === baseline;
    if (old) return { status: "unchanged" };
  }
  const { ticket, current } = issueTicket(reply);
  const images = mode.includeImages ? replyImages(reply) : [];
  if (mode.onlyImages) return { status: images.length > 0 ? "images" : "no-images", ticket, images };

  // Spread into the failures below, so pictures are handed over even when the text can't be had;
  // false adds nothing.
  const pictures = images.length > 0 && { ticket, images };
  const button = only(copyButtons(reply).filter((copy) => copy.closest(markup.reply) === reply));
  if (!button) return { status: "copy-button-unavailable", ...pictures };
  const text = await catchCopy(button);
  if (text === undefined) return { status: "clipboard-unavailable", ...pictures };
  // Copying takes time, and the text counts only if the ticket still holds after it.
  if (!current(ticket)) return { status: "reply-changed" };
  return text !== null || pictures
    ? { status: "copied", ticket, text, images }
    : { status: "no-copy-payload" };
}

/** The latest send, while the page is in its conversation. */
function turnOfThisChat(): SentTurn | undefined {
  const turn = window.__qlDoubaoTurn;
  if (!turn) return undefined;
  const opensChat = !turn.hadBlocks && markup.homePath.test(new URL(turn.path).pathname);
  // A send from the home page opens a conversation, and the first such address seen is kept as its
  // own. After "/chat" and then "/chat/12" the turn belongs to both; a later "/chat/34" gives
  // undefined.
  if (opensChat && markup.chatPath.test(location.pathname)) turn.chatPath ??= chatAddress();
  return [turn.path, turn.chatPath].includes(chatAddress()) ? turn : undefined;
}

/** Without an id, a reply that doesn't answer our send is taken too, as text only. */
export async function doubaoReadTrackedReply(expectedId: string | null): Promise<DoubaoReadResult> {
  const turn = turnOfThisChat();
  if (expectedId !== null && turn?.id !== expectedId) return { status: "reply-changed" };
  const blocks = shown(document, markup.block);
  const block = last(blocks);
  // Fixed once found: with A and B there before and A, B, C, D now, it is C. As D is last, nothing
  // is tracked, and a read that expects this send gets "reply-changed".
  if (turn) turn.replyBlock ??= blocks.find((candidate) => !turn.blocks.has(candidate));
  const tracked = block && turn?.replyBlock === block ? turn : undefined;

  // Asked only after the block is noted, so it is bound even while its reply is still being
  // written.
  if (isGenerating()) return { status: "generating" };
  if (expectedId !== null && !tracked) return { status: turn?.replyBlock ? "reply-changed" : "unchanged" };
  if (!block) return { status: "no-current-reply" };
  if (turn?.blocks.has(block)) return { status: "unchanged" };
  // Pictures show long before a reply is complete; its copy button comes last.
  if (copyButtons(block).length === 0) return { status: "copy-button-unavailable" };
  const { includeImages = false, onlyImages = false } = tracked?.mode ?? {};
  const mode = { includeImages, onlyImages };
  return { ...(await doubaoCopyReplyScript(mode, tracked?.baseline ?? null)), ...mode };
}
