/*
 * Tells that a link is being made, and lets the person give it up. The board around it stays in use.
 *   const wait = createWaitCard("share-wait");
 *   wait.show("share.title_lan", drop);   // Cancel and Escape hide it and call drop
 *   wait.hide();
 */
import { applyTexts, type MessageKey } from "../language.ts";
import { textButton } from "../ui/controls.ts";
import { element } from "../ui/element.ts";
import { holdEscape } from "../ui/escape.ts";
import "./waitCard.css";

interface WaitCard {
  show(title: MessageKey, cancelled: () => void, options?: { byEscape: boolean }): void;
  hide(): void;
}

export function createWaitCard(id: string): WaitCard {
  const heading = element("h2");
  const card = element(
    "section",
    { id: `${id}-card`, class: "wait-card", role: "status" },
    heading,
    element("div", { id: `${id}-bar`, class: "wait-bar" }),
    element("p", { "data-text": "message.sharing" }),
    textButton("dialog.cancel", cancel),
  );
  const layer = element("div", { id, class: "wait-layer", hidden: true }, card);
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
      applyTexts(card);
      // Of several the newest lies on top, for Escape takes that one.
      document.body.append(layer);
      layer.hidden = false;
    },
    hide,
  };
}
