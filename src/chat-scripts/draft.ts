// What stands in the input of a page of which nothing is known.

import type { PastedDraft } from "../shared/chatScripts.ts";
import { all, boxAtLeast, inputText, labelOf, sourceOf, visible } from "./elements.ts";
import { disabled, sendLabels, uploadMarker } from "./signs.ts";

declare global {
  var __qlComposer:
    | {
        /** Pictures and signs of busyness that the page showed before the question came. */
        before: ReadonlySet<string | Element>;
        /**
         * Where the question's pictures are, among the boxes round the input: the page may build them all anew as it
         * sends. Negative when none were seen.
         */
        level: number;
      }
    | undefined;
}

const markup = {
  input:
    ':is(textarea,input[type="text"],input:not([type])):not([readonly],:disabled),[contenteditable]:not([contenteditable="false"]),[role="textbox"]',
  preview: 'img,[style*="background-image"]',
};

/** Smaller ones are a page's furniture. */
const smallestPreview = 24;
/** Of the window's height. What is larger holds the conversation too. */
const largestComposer = 0.5;

export function chatInput(): HTMLElement | undefined {
  return all(document, markup.input).findLast((input) => {
    const { width, height } = input.getBoundingClientRect();
    return width > 40 && height > 14;
  });
}

/** Pages build their elements anew at any time, so a picture is known by its address. */
function nameOf(element: HTMLElement): string | Element {
  if (element.matches(uploadMarker)) return element;
  return element instanceof HTMLImageElement ? sourceOf(element) : element.style.backgroundImage;
}

export function noteComposer(): void {
  const shown = all(document, `${markup.preview},${uploadMarker}`);
  window.__qlComposer = { before: new Set(shown.map(nameOf)), level: -1 };
}

const added = (root: Element, selector: string) =>
  all(root, selector).filter(
    (element) => visible(element) && !window.__qlComposer?.before.has(nameOf(element)),
  );

const holdsPictures = (root: Element) =>
  added(root, markup.preview).some((picture) => boxAtLeast(picture, smallestPreview));

const isUploading = (root: Element) =>
  added(root, uploadMarker).length > 0 ||
  all(root, "button").some(
    (button) => button.matches(disabled) && sendLabels.includes(labelOf(button)) && visible(button),
  );

const holdsWords = () => {
  const input = chatInput();
  return input !== undefined && inputText(input) !== "";
};

/** From the input outwards, up to what would hold the conversation too. */
function composerBoxes(): HTMLElement[] {
  const boxes: HTMLElement[] = [];
  const largest = innerHeight * largestComposer;
  for (let box = chatInput()?.parentElement; box && box.offsetHeight <= largest; box = box.parentElement) {
    boxes.push(box);
  }
  return boxes;
}

export function pastedDraft(): PastedDraft {
  const boxes = composerBoxes();
  const level = boxes.findIndex((box) => isUploading(box) || holdsPictures(box));
  if (window.__qlComposer) window.__qlComposer.level = level;
  const box = boxes[level];
  return {
    whole: box !== undefined && holdsPictures(box) && holdsWords(),
    uploading: box !== undefined && isUploading(box),
  };
}

export function holdsDraft(): boolean {
  const box = composerBoxes()[window.__qlComposer?.level ?? -1];
  return holdsWords() || (box !== undefined && holdsPictures(box));
}
