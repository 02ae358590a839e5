import { applyTexts, text } from "../../language.ts";
import "../../ui/waitCard.css";
import { textButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { holdEscape } from "../../ui/escape.ts";
import { keepFocus } from "../../ui/focus.ts";
import { promptCard } from "../../ui/prompt.ts";
import "./progress.css";

interface TranscriptProgress {
  /** Cancel and Escape close the dialog at once. */
  cancelled(): boolean;
  close(): void;
}

/** It can stand for minutes, so unlike a prompt it lets people write on at the boards. */
export function openProgress(onCancel: () => void): TranscriptProgress {
  const button = Object.assign(textButton("dialog.cancel", cancel), { id: "transcript-cancel" });
  const message = [
    element("div", { id: "transcript-bar", class: "wait-bar", role: "progressbar" }),
    element("p", { "data-text": "meeting.transcript.progress" }),
  ];
  const card = promptCard(text("meeting.transcript.title"), message, [button]);
  const backdrop = element("div", { id: "transcript-backdrop" }, card);
  let stopped = false;

  function close(): void {
    for (const release of releases) release();
    backdrop.remove();
  }

  function cancel(): void {
    stopped = true;
    close();
    onCancel();
  }

  applyTexts(card);
  document.body.append(backdrop);
  // A board may begin to circle something meanwhile, which Escape ends first.
  const releases = [holdEscape("dialog", cancel), keepFocus(card, button)];
  return { cancelled: () => stopped, close };
}
