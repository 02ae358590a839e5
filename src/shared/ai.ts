import type { Bounds } from "./size.ts";

/** The sites' roots, so that any conversation on them counts as being there. */
export const builtInAiUrls = { doubao: "https://www.doubao.com/", chatgpt: "https://chatgpt.com/" };

export const chatGptPictureHost = "images.openai.com";

export interface AiCustomModel {
  id: string;
  name: string;
  url: string;
}

export interface AiCatalog {
  /** "doubao", "chatgpt" or the id of a custom model. */
  selected: string;
  custom: AiCustomModel[];
}

export interface AiCustomInput {
  id?: string;
  name: string;
  url: string;
}

export type AiSaveResult = { ok: true; item: AiCustomModel } | { ok: false };

/** Texts of the AI window's title and bar. */
export interface AiBarCopy {
  title: string;
  paste: string;
  hint: string;
  done: string;
  emptyText: string;
  emptyImages: string;
  generating?: string;
  unconfirmed?: string;
  partial?: string;
  sendNotReady?: string;
  sendUnconfirmed?: string;
}

/** What the bar says when a question did not go out as it should. */
export type AiSendWarning = "send-not-ready" | "send-unconfirmed";

/** A region of the board window in CSS pixels. */
export type AiCaptureRect = Bounds;

export interface AiAskRequest {
  pngBase64: string;
  prompt: string;
  pasteImages: boolean;
  imagesOnly: boolean;
  copy: AiBarCopy;
}

export interface AiTranscribeRequest {
  prompt: string;
  pngs: string[];
}

export type AiTranscribeResult = { ok: true; text: string } | { ok: false };

export interface AiExplainRequest {
  prompt: string;
  webPrompt: string;
  prompts: string[];
  png: string;
}

/** The text is null when only pictures came; these are JPEGs as data addresses. */
export type AiExplainResult = { ok: true; text: string | null; images: string[] } | { ok: false };

export interface AiReadResult {
  code: "done" | "partial" | "empty-text" | "empty-images" | "generating" | "unconfirmed" | "fail";
}

/**
 * A reply's words. A copy button gives Markdown with TeX. What a page shows has been written out, and its signs mean
 * themselves. Either may hold reply marks.
 */
export type ReplyText = { markdown: string } | { shown: string };

export interface ReplyImage {
  /** A JPEG as a data address. */
  data: string;
  /** Under which the reply's text may name it. */
  addresses: string[];
}

export interface AiReply {
  id: number;
  /** As the page gave it. */
  text: ReplyText;
  /** At most 8. */
  images: ReplyImage[];
  includeImages: boolean;
}

export interface AiPlacementResult {
  text: boolean;
  images: number;
}
