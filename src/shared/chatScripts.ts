// What the host can ask of a chat page. The page is foreign: it may answer anything else, or never.

/** What of a reply is wanted on the board besides, or instead of, its text. */
export interface ImageWishes {
  includeImages: boolean;
  imagesOnly: boolean;
}

export interface ChatGptDraft extends ImageWishes {
  prompt: string;
  /** Pictures that are about to be pasted. */
  imageCount: number;
}

export type ChatGptSendResult =
  | { status: "sent" | "cancelled" | "handled-manually" }
  | { status: "not-ready"; reason: "draft-changed" | "prompt-not-pasted" | "turn-baseline" }
  | {
      status: "not-ready";
      reason: "upload-timeout";
      images: number;
      sendEnabled: boolean;
      busy: boolean;
      decoded: boolean;
    }
  | { status: "clicked-unconfirmed"; reason: "already-clicked" | "button-click" | "no-new-turn" };

export interface ChatGptImageRef {
  src: string;
  /** The full-size picture's address, where that is another. */
  original: string | null;
}

/** What the script saw when it gave up; for whoever mends it after the site has changed. */
export type Tracking = Record<string, string | number | boolean | null>;

export type ChatGptUnread =
  { status: "generating" } | { status: "unconfirmed"; reason: string; tracking?: Tracking };

export type ChatGptCopyResult =
  | ChatGptUnread
  | {
      status: "copyable";
      key: string;
      images: ChatGptImageRef[];
      imagesOnly?: true;
      includeImages?: boolean;
      text?: string;
      /** Why there are pictures but no text. */
      reason?: string;
      tracking?: Tracking;
    };

export interface DoubaoMode {
  includeImages: boolean;
  onlyImages: boolean;
}

export interface DoubaoDraft {
  draftId: string;
  /** Pictures that were pasted. */
  images: number;
  prompt: string;
  mode: DoubaoMode;
}

/** "uploading": all is in the draft, but the page is still taking its pictures in. */
export type DoubaoSendStatus = "clicked" | "ready" | "not-ready" | "uploading" | "wrong-draft" | "wrong-page";

export interface DoubaoReadResult extends Partial<DoubaoMode> {
  status:
    | "wrong-page"
    | "reply-changed"
    | "generating"
    | "unchanged"
    | "no-current-reply"
    | "copy-button-unavailable"
    | "clipboard-unavailable"
    | "images"
    | "no-images"
    | "copied"
    | "no-copy-payload";
  /** Only a result with a ticket carries a reply. */
  ticket?: number;
  text?: string | null;
  images?: string[];
}

export interface PeekReplyResult {
  ok: boolean;
  /** With the reply marks. */
  text: string;
  imageCount: number;
  /** Stands for the question that the reply follows. Null where the page shows none that can be told as one. */
  question: number | null;
}

export interface PeekImagesResult {
  ok: boolean;
  srcs: string[];
}

/** The scripts give no more than this, and from a page that lies the host takes no more either. */
export const longestCopiedText = 100_000;
/** What is asked for between marks may be the notes of ten full pages. */
export const longestShownText = (preferMarks: boolean): number => (preferMarks ? 200_000 : 20_000);
export const maxReplyImages = 8;
export const maxReplyImageBytes = 6 * 1024 * 1024;
export const smallestReplyImageSide = 8;
export const largestReplyImageSide = 2000;

/** `origins` are the service's own; in any other page its scripts do nothing. */
export interface ChatGptScripts {
  /** Puts the turn tracker into the page, once per document. The other scripts refuse without it. */
  chatGptInstall(origins: readonly string[]): void;
  chatGptFocusComposer(): boolean;
  /** The number of the send, by which the other scripts know it. */
  chatGptPrepareSend(draft: ChatGptDraft): number | null;
  /** Takes up to 20 s. */
  chatGptSendWhenReady(id: number): Promise<ChatGptSendResult>;
  chatGptCancelSend(id: number): void;
  chatGptIsSendCurrent(id: number): boolean;
  chatGptIsCurrent(key: string): boolean;
  chatGptNativeCopy(): Promise<ChatGptCopyResult>;
  chatGptGenerating(): boolean;
}

export interface DoubaoScripts {
  /** Opens a draft, which lives for two minutes. */
  doubaoFocusDraft(origins: readonly string[], draftId: string): boolean;
  /** What sending it would come to; nothing is pressed. */
  doubaoDraftState(origins: readonly string[], draft: DoubaoDraft): DoubaoSendStatus;
  doubaoSend(origins: readonly string[], draft: DoubaoDraft): Promise<DoubaoSendStatus>;
  doubaoEndDraft(draftId: string): void;
  /** With a draft's id nothing but the reply to that draft is read. */
  doubaoRead(origins: readonly string[], draftId: string | null): Promise<DoubaoReadResult>;
  doubaoIsCurrent(ticket: number): boolean;
  doubaoGenerating(): boolean;
}

/** These read any chat page, by what such pages have in common. */
export interface PeekScripts {
  peekInstall(): void;
  peekReply(preferMarks: boolean): PeekReplyResult;
  peekImages(preferMarks: boolean): PeekImagesResult;
}

export interface InputContent {
  words: string;
  /** Of those that a person can have put there; a page's own come from the net. */
  pictures: number;
}

export interface PastedDraft {
  /** Words and pictures stand in the page's input, and nothing speaks of one that is still to come. */
  whole: boolean;
  /** The page shows that it is still taking a picture in. */
  uploading: boolean;
  /** Since the pictures came, its button sends nothing. */
  blocked: boolean;
  /** A person has gone on writing in it. */
  edited: boolean;
  /** Nothing stands in the page's input, nor is on its way there. */
  gone: boolean;
}

export interface AnyPageScripts {
  focusChatInput(): boolean;
  /** Null without an input. */
  inputContent(): InputContent | null;
  /**
   * Between the words and the pictures, so that what comes with these can be told. Gives the pictures round the input that
   * may go out too.
   */
  noteComposer(): string[];
  pastedDraft(): PastedDraft;
  /** Whether words, or pictures that were pasted, stand in its input. */
  holdsDraft(): boolean;
  genericGenerating(): boolean;
  /** The picture as a JPEG data address, taken with the page's own rights. */
  replyImageData(src: string): Promise<string | null>;
}

export type ChatScripts = ChatGptScripts & DoubaoScripts & PeekScripts & AnyPageScripts;
