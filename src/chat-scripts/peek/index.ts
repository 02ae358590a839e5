/*
 * Puts two readers of a reply on the window, one for its text and one for the addresses of its
 * pictures, and calls them from there. The exported scripts install them first if need be, and an
 * exception on the way becomes an empty result. Each read calls lookAtReply again.
 */
import {
  longestShownText,
  maxReplyImages,
  type PeekImagesResult,
  type PeekReplyResult,
  type PeekScripts,
} from "../../shared/chatScripts.ts";
import { lookAtReply } from "./reply.ts";

declare global {
  var __quilletPasteInit: number | undefined;
  var __quilletPeekReply: typeof peekReply;
  var __quilletGetReplyImages: typeof peekImages;
}

const version = 33;

function peekReply(preferMarks = true): PeekReplyResult {
  const reply = lookAtReply(preferMarks);
  const text = reply.pickReply().slice(0, longestShownText(preferMarks));
  // Counted before the cut to maxReplyImages, so it may exceed what peekImages gives.
  const imageCount = reply.replyImageSrcs().length;
  return { ok: text !== "" || imageCount > 0, text, imageCount, question: reply.question };
}

function peekImages(preferMarks = true): PeekImagesResult {
  const srcs = lookAtReply(preferMarks).replyImageSrcs().slice(0, maxReplyImages);
  return { ok: srcs.length > 0, srcs };
}

function doubaoPeekScript(): void {
  // A page that has this number keeps the readers it has, so changed ones need another number.
  if (window.__quilletPasteInit === version) return;
  window.__quilletPasteInit = version;
  window.__quilletPeekReply = peekReply;
  window.__quilletGetReplyImages = peekImages;
}

function installedOr<Result>(nothing: Result, read: () => Result): Result {
  try {
    doubaoPeekScript();
    return read();
  } catch {
    return nothing;
  }
}

export const scripts: PeekScripts = {
  peekInstall: doubaoPeekScript,
  peekReply: (preferMarks) =>
    installedOr({ ok: false, text: "", imageCount: 0, question: null }, () =>
      window.__quilletPeekReply(preferMarks),
    ),
  peekImages: (preferMarks) =>
    installedOr({ ok: false, srcs: [] }, () => window.__quilletGetReplyImages(preferMarks)),
};
