/*
 * Gathers what can be done in a page without knowing its markup: putting the focus in the chat
 * input, telling whether a reply is being written, and reading a reply's picture as a JPEG data
 * URL. A picture is first taken from an image element that already shows it, and fetched anew only
 * if none can be read. Both ways end in the same drawing on a canvas, which checks and limits the
 * size. Failure to get a picture comes out as null, not as an error.
 */
import {
  type AnyPageScripts,
  largestReplyImageSide,
  maxReplyImageBytes,
  smallestReplyImageSide,
} from "../shared/chatScripts.ts";
import { chatInput, holdsDraft, inputContent, listenForTyping, noteComposer, pastedDraft } from "./draft.ts";
import { all, labelOf, sourceOf, visible } from "./elements.ts";
import { stopLabels } from "./signs.ts";

const markup = {
  control: 'button,[role="button"],[data-chat-action="stop"]',
  stop: '[data-chat-action="stop"]',
};

/**
 * Covers the whole fetch, including the reading of the body.
 */
const fetchMs = 3000;
/** A small file may hold a picture that takes gigabytes and many seconds to draw. */
const mostPixels = 8192 * 8192;

/**
 * True also when no chat input is found but the person is already in some other text field, which
 * then keeps the focus.
 */
function focusChatInput(): boolean {
  listenForTyping();
  const input = chatInput();
  if (input) {
    input.focus();
    return true;
  }
  const focused = document.activeElement;
  return (
    focused instanceof HTMLTextAreaElement || (focused instanceof HTMLElement && focused.isContentEditable)
  );
}

function genericGenerating(): boolean {
  return all(document, markup.control).some((control) => {
    const stops = control.matches(markup.stop) || stopLabels.includes(labelOf(control));
    return stops && visible(control);
  });
}

/** Throws for a picture of another origin that the page may show but not read. */
function asJpeg(image: HTMLImageElement): string {
  // A picture without a size of its own reports 0 here, so the size it is laid out with stands in.
  const width = image.naturalWidth || image.width;
  const height = image.naturalHeight || image.height;
  if (Math.min(width, height) < smallestReplyImageSide) throw new Error("Too small a picture");
  if (width * height > mostPixels) throw new Error("Too large a picture");
  // Never enlarges. If the largest side were 1000, a picture of 4000 by 1000 would get a scale of
  // 0.25 and become 1000 by 250. A very thin one could round to 0, hence the least side of 1
  // below.
  const scale = Math.min(1, largestReplyImageSide / Math.max(width, height));
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.round(width * scale));
  canvas.height = Math.max(1, Math.round(height * scale));
  const context = canvas.getContext("2d")!;
  // JPEG would turn what is transparent black, and with it a diagram of black lines.
  context.fillStyle = "#fff";
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL("image/jpeg", 0.9);
}

async function fetchPicture(src: string): Promise<Blob | null> {
  const signal = AbortSignal.timeout(fetchMs);
  const response = await fetch(src, { credentials: "same-origin", mode: "cors", signal });
  const type = response.headers.get("content-type") ?? "";
  // A missing header counts as 0 and an unreadable one as NaN, and both pass the check below. The
  // count kept while reading is what enforces the limit.
  const declared = Number(response.headers.get("content-length"));
  if (!response.ok || !response.body || !type.startsWith("image/") || declared > maxReplyImageBytes)
    return null;
  const reader = response.body.getReader();
  const chunks: BlobPart[] = [];
  let bytes = 0;
  // Read piece by piece, so that a body that is too long is given up as soon as it passes the
  // limit, not after all of it is in memory.
  for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
    bytes += chunk.value.length;
    if (bytes > maxReplyImageBytes) {
      await reader.cancel();
      return null;
    }
    chunks.push(chunk.value);
  }
  return new Blob(chunks, { type });
}

/** Unlike decode(), loading goes on in a page that isn't shown. */
const loaded = (address: string) =>
  new Promise<HTMLImageElement>((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = reject;
    image.src = address;
  });

async function replyImageData(src: string): Promise<string | null> {
  for (const image of document.images) {
    // An element that is still loading is passed over, not waited for.
    if (sourceOf(image) !== src || !image.complete || image.naturalWidth <= smallestReplyImageSide) continue;
    try {
      return asJpeg(image);
    } catch {
      // Another element may have loaded it with the right to read it.
    }
  }
  const picture = await fetchPicture(src).catch(() => null);
  if (!picture) return null;
  // An object URL belongs to the page's own origin, so the canvas stays readable. It is revoked
  // only after the drawing has ended, whether that worked or not.
  const address = URL.createObjectURL(picture);
  return loaded(address)
    .then(asJpeg)
    .catch(() => null)
    .finally(() => URL.revokeObjectURL(address));
}

export const scripts: AnyPageScripts = {
  focusChatInput,
  inputContent,
  noteComposer,
  pastedDraft,
  holdsDraft,
  genericGenerating,
  replyImageData,
};
