// What stands in the input of a page of which nothing is known.

import type { PastedDraft } from "../shared/chatScripts.ts";
import { all, boxAtLeast, inputText, labelOf, sourceOf, visible } from "./elements.ts";
import { disabled, sendLabels, uploadMarker } from "./signs.ts";

declare global {
  var __qlComposer:
    | {
        /** Pictures and signs of busyness that the page showed before the question came. */
        before: ReadonlySet<string | Element>;
        /** The part of the page with the input and the question's pictures. */
        box?: HTMLElement | undefined;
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
  window.__qlComposer = { before: new Set(shown.map(nameOf)) };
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

function composerBox(): HTMLElement | undefined {
  const largest = innerHeight * largestComposer;
  for (let box = chatInput()?.parentElement; box && box.offsetHeight <= largest; box = box.parentElement) {
    if (isUploading(box) || holdsPictures(box)) return box;
  }
  return undefined;
}

export function pastedDraft(): PastedDraft {
  const box = composerBox();
  if (window.__qlComposer) window.__qlComposer.box = box;
  return {
    whole: box !== undefined && holdsPictures(box) && holdsWords(),
    uploading: box !== undefined && isUploading(box),
  };
}

export function holdsDraft(): boolean {
  const box = window.__qlComposer?.box;
  return holdsWords() || (box?.isConnected === true && holdsPictures(box));
}
