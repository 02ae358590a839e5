// Each script is evaluated anew, so what must last from one to the next is kept in the page.

import type { DoubaoMode } from "../../shared/chatScripts.ts";

export interface Draft {
  id: string;
  /** Pictures pasted since it was opened. */
  images: number;
  /** Aborted, it closes the draft. */
  listener: AbortController;
  address: string;
  root: HTMLElement;
}

/** What the page showed before the latest send, and what came of that send. */
export interface SentTurn {
  id: string;
  path: string;
  mode: DoubaoMode;
  baseline: string;
  blocks: WeakSet<Element>;
  hadBlocks: boolean;
  /** The address of the conversation that the send opened. */
  chatPath?: string;
  replyBlock?: Element | undefined;
}

declare global {
  var __qlDoubaoDraft: Draft | undefined;
  var __qlDoubaoTurn: SentTurn | undefined;
  var __qlDoubaoPreviousReplies: WeakSet<Element> | undefined;
  var __qlDoubaoCopy: { ticket: number; current(id: number): boolean } | undefined;
}
