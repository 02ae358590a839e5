// What Doubao's page shows at this moment.

import { maxReplyImages } from "../../shared/chatScripts.ts";
import { all, boxAtLeast, last, only, smallestPicture, sourceOf, visible } from "../elements.ts";
import { markup } from "./markup.ts";

export const shown = (root: ParentNode, selector: string) => all(root, selector).filter(visible);

/** Of the conversation: a footnote leads to a place in it. */
export const chatAddress = (): string => location.href.replace(/#.*/, "");

export const isGenerating = () => shown(document, markup.stop).length > 0;

/**
 * The root may itself be the input, which querySelector wouldn't find, as it looks at descendants
 * only.
 */
export const composerInput = (root: HTMLElement): HTMLElement | null =>
  root.matches(markup.composerInput) ? root : root.querySelector(markup.composerInput);

export const copyButtons = (root: Element) =>
  shown(root, markup.copy).filter((button) => !button.matches(markup.copyDisabled));

/**
 * Undefined while an answer is being written. A reply inside a nested block belongs to that block
 * and isn't taken for the outer one.
 */
export function latestReply(): HTMLElement | undefined {
  const block = isGenerating() ? undefined : last(shown(document, markup.block));
  return block && only(shown(block, markup.reply).filter((reply) => reply.closest(markup.block) === block));
}

/** Tells a reply from another, also after the page has built its elements anew. */
export function doubaoMeetingReplySnapshot(reply = last(shown(document, markup.reply))): string {
  if (!reply) return "";
  // A copy is used because the controls are removed before the text is read; left in, a changed
  // button label would make the same reply look new.
  const content = reply.cloneNode(true) as HTMLElement;
  for (const control of all(content, markup.controls)) control.remove();
  return JSON.stringify([
    reply.closest(`[${markup.messageId}]`)?.getAttribute(markup.messageId) ?? "",
    content.textContent.trim().slice(0, 20_000),
    all(content, "img[src]")
      .slice(0, maxReplyImages)
      .map((image) => image.getAttribute("src")?.slice(0, 1024)),
  ]);
}

/**
 * An element without an image source gives its background, if that is a single url(...). Gradients
 * and layered backgrounds give "", which replyImages filters out.
 */
const addressOf = (picture: Element): string =>
  (picture instanceof HTMLImageElement && sourceOf(picture)) ||
  (/^url\("([^"]*)"\)$/.exec(getComputedStyle(picture).backgroundImage)?.[1] ?? "");

export function replyImages(reply: Element): string[] {
  const addresses = shown(reply, markup.picture)
    .filter((picture) => !picture.closest(markup.furniture) && boxAtLeast(picture, smallestPicture))
    .map(addressOf)
    .filter((address) => /^(https?:|blob:|data:image\/)/i.test(address));
  // Repeats go before the cut, so the addresses a, a, b take two places of the limit, not three.
  return [...new Set(addresses)].slice(0, maxReplyImages);
}
