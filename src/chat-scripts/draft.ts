// What stands in the input of a page of which nothing is known.

import type { InputContent, PastedDraft } from "../shared/chatScripts.ts";
import {
  all,
  boxAtLeast,
  inputText,
  labelOf,
  normalized,
  renderedText,
  sourceOf,
  visible,
} from "./elements.ts";
import { markup as replies } from "./peek/markup.ts";
import { disabled, sendLabels, uploadMarker } from "./signs.ts";

/** What the page showed when the question's words were in its input, and its pictures still to come. */
interface Composer {
  /** Addresses: pages build their elements anew at any time. */
  pictures: ReadonlySet<string>;
  /** What looked like an upload. */
  signs: readonly HTMLElement[];
  /** Buttons that would have sent the words. */
  sends: number;
  /**
   * Where the question's pictures are, among the boxes round the input: the page may build them all anew as it sends.
   * Negative when none were seen.
   */
  level: number;
  /** How the signs of an upload looked last, and since when. */
  look: string;
  since: number;
}

declare global {
  var __qlComposer: Composer | undefined;
  /** Whether a person has written since a question was begun. */
  var __qlTyped: boolean | undefined;
}

const markup = {
  input:
    ':is(textarea,input[type="text"],input:not([type])):not([readonly],:disabled),[contenteditable]:not([contenteditable="false"]),[role="textbox"]',
  preview: 'img,[style*="background-image"]',
};

/** Of a picture that comes from this computer. */
const local = /^(url\("?)?(blob|data):/;

/** Smaller ones are a page's furniture. */
const smallestPreview = 24;
/** Of the window's height. What is larger holds the conversation too. */
const largestComposer = 0.5;
/** A bar that hasn't moved for so long measures something else, or was left behind. */
const stillMs = 10_000;

export function chatInput(): HTMLElement | undefined {
  return all(document, markup.input).findLast((input) => {
    const { width, height } = input.getBoundingClientRect();
    return width > 40 && height > 14;
  });
}

/** Some editors keep the words in it that ask for a message, which are others once there was a reply. */
function wordsIn(input: HTMLElement): string {
  const fixed = all(input, '[contenteditable="false"]').map((part) => normalized(renderedText(part)));
  return fixed.reduce((text, part) => text.replace(part, ""), inputText(input)).trim();
}

export function listenForTyping(): void {
  // What the host pastes comes like a person's own paste.
  const hear = ({ isTrusted, inputType }: InputEvent) => {
    if (isTrusted && inputType !== "insertFromPaste") window.__qlTyped = true;
  };
  if (window.__qlTyped === undefined) addEventListener("beforeinput", hear, true);
  window.__qlTyped = false;
}

/** From the input outwards, up to what would hold the conversation too. */
function composerBoxes(): HTMLElement[] {
  const boxes: HTMLElement[] = [];
  const largest = innerHeight * largestComposer;
  for (let box = chatInput()?.parentElement; box && box.offsetHeight <= largest; box = box.parentElement) {
    boxes.push(box);
  }
  return boxes;
}

const addressOf = (picture: HTMLElement): string =>
  picture instanceof HTMLImageElement ? sourceOf(picture) : picture.style.backgroundImage;

/** Also what is see-through counts as hidden: many a ring only fades out. */
const uploadSigns = (root: ParentNode) =>
  all(root, uploadMarker).filter((sign) => visible(sign) && sign.checkVisibility({ opacityProperty: true }));

const sendButtons = (root: ParentNode) =>
  all(root, "button").filter((button) => sendLabels.includes(labelOf(button)) && visible(button));
const enabledIn = (buttons: HTMLElement[]) => buttons.filter((button) => !button.matches(disabled)).length;

const previews = (root: ParentNode) =>
  all(root, markup.preview).filter((picture) => visible(picture) && boxAtLeast(picture, smallestPreview));

/** A short conversation may stand in the same box as the input, with what has been sent. */
const unsentPictures = (root: ParentNode) =>
  previews(root)
    .filter((picture) => !picture.closest(replies.userMessage))
    .map(addressOf);

export function inputContent(): InputContent | null {
  const [input, outermost] = [chatInput(), composerBoxes().at(-1)];
  if (!input) return null;
  const pictures = outermost ? unsentPictures(outermost).filter((address) => local.test(address)) : [];
  return { words: wordsIn(input), pictures: pictures.length };
}

export function noteComposer(): string[] {
  const outermost = composerBoxes().at(-1);
  window.__qlComposer = {
    pictures: new Set(all(document, markup.preview).map(addressOf)),
    signs: uploadSigns(outermost ?? document),
    sends: enabledIn(sendButtons(outermost ?? document)),
    level: -1,
    look: "",
    since: 0,
  };
  return outermost ? unsentPictures(outermost) : [];
}

const holdsPictures = (root: Element) =>
  previews(root).some((picture) => !window.__qlComposer?.pictures.has(addressOf(picture)));

const holdsWords = () => {
  const input = chatInput();
  return input !== undefined && wordsIn(input) !== "";
};

/** Also when the page has built it anew since. */
const isKnown = (sign: HTMLElement, { signs }: Composer) =>
  signs.some((old) => old === sign || (!old.isConnected && old.isEqualNode(sign)));

const isFull = (sign: HTMLElement) =>
  sign instanceof HTMLProgressElement
    ? sign.position === 1
    : sign.ariaValueNow !== null && Number(sign.ariaValueNow) >= Number(sign.ariaValueMax ?? 100);

const turns = (sign: HTMLElement) =>
  sign.matches(":indeterminate") ||
  sign.querySelector("animate,animateTransform") !== null ||
  sign.getAnimations({ subtree: true }).some(({ playState }) => playState === "running");

/** Whether any of the signs has moved lately. */
function areMoving(signs: HTMLElement[], composer: Composer): boolean {
  const now = performance.now();
  const look = signs.map((sign) => (turns(sign) ? now : sign.outerHTML)).join();
  if (look !== composer.look) Object.assign(composer, { look, since: now });
  return signs.length > 0 && now - composer.since < stillMs;
}

export function pastedDraft(): PastedDraft {
  const boxes = composerBoxes();
  const [composer, outermost] = [window.__qlComposer, boxes.at(-1)];
  if (!composer || !outermost)
    return { whole: false, uploading: false, blocked: false, edited: false, gone: false };
  composer.level = boxes.findIndex(holdsPictures);
  const signs = uploadSigns(outermost).filter((sign) => !isKnown(sign, composer) && !isFull(sign));
  const buttons = sendButtons(outermost);
  const enabled = enabledIn(buttons);
  return {
    whole: composer.level >= 0 && holdsWords() && signs.length === 0,
    uploading: areMoving(signs, composer),
    // Another one may be disabled all the time.
    blocked: enabled < composer.sends && enabled < buttons.length,
    edited: window.__qlTyped === true,
    gone: composer.level < 0 && signs.length === 0 && !holdsWords(),
  };
}

export function holdsDraft(): boolean {
  const box = composerBoxes()[window.__qlComposer?.level ?? -1];
  return holdsWords() || (box !== undefined && holdsPictures(box));
}
