/*
 * Tells of long work, such as the making of a link, and lets the person give it up. The board around it stays in use.
 *   const wait = createWaitCard("share-wait");
 *   wait.show("share.title_lan", drop);   // Cancel and Escape hide it and call drop
 *   wait.hide();
 *   pleaseWait(true);   // only that it takes its time, and only if it does
 */
import { applyTexts, type MessageKey } from "../language.ts";
import { textButton } from "./controls.ts";
import { element } from "./element.ts";
import { holdEscape } from "./escape.ts";
import "./waitCard.css";

interface WaitCard {
  show(title: MessageKey, cancelled: () => void, options?: { byEscape: boolean }): void;
  hide(): void;
}

function waitLayer(
  id: string,
  words: MessageKey = "message.sharing",
  headings: HTMLElement[] = [],
  buttons: HTMLElement[] = [],
): HTMLElement {
  const card = element(
    "section",
    { id: `${id}-card`, class: "wait-card", role: "status" },
    ...headings,
    element("div", { id: `${id}-bar`, class: "wait-bar" }),
    element("p", { "data-text": words }),
    ...buttons,
  );
  return element("div", { id, class: "wait-layer" }, card);
}

/** `veilPage` says so too. Whoever takes the card away for another reason than the exit has one of their own. */
export function pleaseWait(on: boolean, id: "please-wait" | "file-wait" = "please-wait"): void {
  const shown = document.getElementById(id);
  if (!on) shown?.remove();
  if (!on || shown) return;
  const layer = waitLayer(id);
  applyTexts(layer);
  document.body.append(layer);
}

export function createWaitCard(id: string, words?: MessageKey): WaitCard {
  const heading = element("h2");
  const button = Object.assign(textButton("dialog.cancel", cancel), { id: `${id}-cancel` });
  const layer = waitLayer(id, words, [heading], [button]);
  layer.hidden = true;
  let onCancel = () => {};
  let releaseEscape = () => {};

  function hide(): void {
    releaseEscape();
    layer.hidden = true;
  }

  function cancel(): void {
    hide();
    onCancel();
  }

  return {
    show(title, cancelled, { byEscape } = { byEscape: true }) {
      releaseEscape();
      if (byEscape) releaseEscape = holdEscape("dialog", cancel);
      onCancel = cancelled;
      heading.dataset.text = title;
      applyTexts(layer);
      // Of several the newest lies on top, for Escape takes that one.
      document.body.append(layer);
      layer.hidden = false;
    },
    hide,
  };
}
