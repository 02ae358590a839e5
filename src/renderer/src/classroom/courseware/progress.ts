/*
 * Covers the window with a card that counts the slides of an import and offers to cancel it. The
 * button and Escape abort the same signal, and the backdrop stays up until the caller runs close,
 * which must happen on every way out, since it also gives back Escape and the focus.
 */
import { text } from "../../language.ts";
import { textButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { holdEscape } from "../../ui/escape.ts";
import { keepFocus } from "../../ui/focus.ts";
import { promptCard } from "../../ui/prompt.ts";
import "./progress.css";

interface CoursewareProgress {
  report(current: number, total: number): void;
  /** Cancel and Escape only leave word; whoever works closes the dialog. */
  cancel: AbortSignal;
  close(): void;
}

export function openCoursewareProgress(): CoursewareProgress {
  const count = element("p", { class: "courseware-count" }, element("small", {}, text("message.sharing")));
  const cancelling = new AbortController();
  const cancel = () => cancelling.abort();
  const button = textButton("common.cancel", cancel);
  button.textContent = text("common.cancel");
  const card = promptCard(text("message.courseware_opening"), [count], [button]);
  const backdrop = element("div", { id: "courseware-backdrop" }, card);

  document.body.append(backdrop);
  const releases = [holdEscape("prompt", cancel), keepFocus(card)];
  return {
    report(current, total) {
      // The first report replaces the waiting text. Left to right keeps "3 / 12" in that order in
      // right-to-left languages too.
      count.dir = "ltr";
      count.textContent = `${current} / ${total}`;
    },
    cancel: cancelling.signal,
    close() {
      for (const release of releases) release();
      backdrop.remove();
    },
  };
}
