// What ChatGPT's page shows at this moment.

import { type ChatGptImageRef, maxReplyImages } from "../../shared/chatScripts.ts";
import {
  all,
  boxAtLeast,
  normalized,
  only,
  reachable,
  renderedText,
  smallestPicture,
  sourceOf,
} from "../elements.ts";
import type { Turn } from "./binding.ts";
import { markup } from "./markup.ts";

interface PageTurn extends Turn {
  element: HTMLElement;
}

export const enabled = (element: Element) => !element.matches(markup.disabled);

/**
 * Compares the whole label, trimmed and in lower case: " Copy " is a copy button, "Copy code"
 * isn't.
 */
export function labelled(button: Element, ...lists: (keyof typeof markup.labels)[]): boolean {
  const label = button.getAttribute("aria-label")?.trim().toLowerCase() ?? "";
  return lists.some((list) => markup.labels[list].includes(label));
}

export const formControls = (form: Element | null | undefined): HTMLElement[] =>
  form ? all(form, "button").filter(reachable) : [];

/**
 * Selectors are tried in the order of `composers`, so the prompt's own id wins over a generic text
 * box. The form must also hold a send, stop or voice button, which passes over text boxes that
 * serve something else.
 */
export const editor = (): HTMLElement | undefined =>
  markup.composers
    .flatMap((selector) => all(document, selector))
    .find(
      (input) =>
        reachable(input) &&
        formControls(input.closest("form")).some((control) => labelled(control, "send", "stop", "voice")),
    );

export const controls = () => formControls(editor()?.closest("form"));

export const isGenerating = () => controls().some((control) => labelled(control, "stop"));

/**
 * Undefined also when the button is disabled, so a result can be taken as ready to click.
 */
export function sendButton(among: HTMLElement[]): HTMLElement | undefined {
  const button = only(among.filter((control) => labelled(control, "send")));
  return button && enabled(button) ? button : undefined;
}

export const modalShown = () => all(document, markup.modal).some(reachable);

const turnOf = (element: Element) => element.closest(`[${markup.turnKey}]`);

/**
 * A bar within a nested keyed element counts for that element, not for the outer turn.
 */
const answerBars = (turn: Element) => all(turn, markup.answerBar).filter((bar) => turnOf(bar) === turn);

/** Null while the keys can't be trusted, as when the page is between two conversations. */
export function turns(): PageTurn[] | null {
  const listed = all(document, markup.turn)
    .filter(reachable)
    .map((element) => ({
      element,
      key: element.getAttribute(markup.turnKey) ?? "",
      hasAnswerBar: () => answerBars(element).length > 0,
      text: () => normalized(renderedText(element)),
    }));
  // One empty or repeated key spoils the whole list: the keys a, b, b make a set of two for three
  // turns, hence null. A page without turns gives an empty list instead.
  const keys = new Set(listed.map(({ key }) => key));
  return keys.has("") || keys.size < listed.length ? null : listed;
}

const decoration = (image: Element) => markup.decorationClass.test(image.getAttribute("class") ?? "");

export const attachmentPreviews = (form: Element): HTMLImageElement[] =>
  all<HTMLImageElement>(form, "img").filter(
    (image) =>
      reachable(image) && !image.closest(markup.sendButtonArt) && !decoration(image) && boxAtLeast(image, 24),
  );

export const uploading = (form: Element) =>
  form.matches(markup.uploadMarker) || all(form, markup.uploadMarker).some(reachable);

/**
 * Bounds the length, and takes data addresses only for the listed base64 images, so
 * data:image/svg+xml is refused.
 */
const acceptable = (address: string) =>
  address.length <= 8_000_000 &&
  /^(https?:|blob:|data:image\/(png|jpeg|webp|gif|avif);base64,)/i.test(address);

function replyImages(turn: Element, groups: Iterable<Element>): ChatGptImageRef[] {
  const attribute = (image: Element) => image.getAttribute("src") ?? "";
  // Holds both the loaded and the written address of the person's pictures. A picture in the
  // answer is checked by both of its own, and one match drops it.
  const usersOwn = new Set(
    all(document, markup.userMessage)
      .flatMap((message) => all<HTMLImageElement>(message, "img"))
      .flatMap((image) => [image.currentSrc, attribute(image)])
      .filter(Boolean),
  );
  const found = new Map<string, ChatGptImageRef>();
  for (const image of [...groups].flatMap((group) => all<HTMLImageElement>(group, "img"))) {
    if (found.size === maxReplyImages) break;
    if (turnOf(image) !== turn || decoration(image) || !boxAtLeast(image, smallestPicture)) continue;
    if (image.closest(`${markup.userMessage},${markup.answerBar},${markup.furniture}`)) continue;
    const written = attribute(image);
    const src = sourceOf(image);
    if (!acceptable(src) || usersOwn.has(src) || usersOwn.has(written)) continue;
    // A written address is worth keeping only if it differs from the loaded one and works by
    // itself; a relative "/a.png" gives null.
    const original = written !== src && acceptable(written) ? written : null;
    // A repeated picture may supply a missing original but doesn't replace one. The Map keeps a
    // key's first place, so the order on the page stays.
    if (!found.get(src)?.original) found.set(src, { src, original });
  }
  return [...found.values()];
}

/** What can be taken from an answer. */
export function actionInfo(turn: Element, includeImages: boolean) {
  // `bars` counts all the turn's bars, also those skipped below, so two bars with no buttons can
  // be told from a turn that has no bar yet.
  const bars = answerBars(turn);
  const groups = new Set<Element>();
  const buttons: HTMLElement[] = [];
  for (const bar of bars) {
    const group = bar.closest(markup.replyGroup);
    // The search for a group climbs through all ancestors and may leave the turn, so the group
    // must be found inside it.
    if (!group || group === bar || !turn.contains(group)) continue;
    groups.add(group);
    const copies = (button: Element) =>
      button.closest(markup.answerBar) === bar && !button.closest(markup.code) && labelled(button, "copy");
    buttons.push(...all(bar, "button").filter(copies).filter(enabled));
  }
  return { bars: bars.length, buttons, images: includeImages ? replyImages(turn, groups) : [] };
}
