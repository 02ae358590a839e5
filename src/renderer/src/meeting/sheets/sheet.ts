import { applyTexts, type MessageKey } from "../../language.ts";
import { iconButton } from "../../ui/controls.ts";
import "../../ui/dialog.css";
import { element } from "../../ui/element.ts";
import { holdEscape } from "../../ui/escape.ts";
import { keepFocus } from "../../ui/focus.ts";
import "./sheets.css";

export interface SheetContent {
  title: MessageKey;
  /** The card's class, which gives it its width. */
  kind: string;
  body: Node[];
  /** The buttons at its foot. */
  actions?: Node[];
  /** However it closes, also for another. */
  closed?(): void;
}

/** A modal card that shows one content at a time. Of two frames the one opened later lies on top. */
interface SheetFrame {
  open(content: SheetContent): void;
  close(): void;
}

export function createSheetFrame(id: string): SheetFrame {
  const title = element("h2", { id: `${id}-title` });
  const closeButton = Object.assign(iconButton("dismiss", "dialog.close", close), { id: `${id}-close` });
  const body = element("div", { id: `${id}-body`, class: "dialog-body" });
  const foot = element("footer", { class: "dialog-foot" });
  const card = element(
    "section",
    { role: "dialog", "aria-modal": "true", "aria-labelledby": title.id, tabindex: -1 },
    element("header", { class: "dialog-head" }, title, closeButton),
    body,
    foot,
  );
  const overlay = element("div", { id, class: "dialog-backdrop sheet", hidden: true }, card);
  let releases: (() => void)[] = [];

  function close(): void {
    const due = releases;
    releases = [];
    for (const release of due) release();
    overlay.hidden = true;
    body.replaceChildren();
  }

  return {
    open(content) {
      close();
      card.className = `dialog sheet-card ${content.kind}`;
      title.dataset.text = content.title;
      body.append(...content.body);
      foot.replaceChildren(...(content.actions ?? []));
      foot.hidden = !content.actions;
      applyTexts(card);
      overlay.hidden = false;
      document.body.append(overlay);
      releases = [() => content.closed?.(), holdEscape("dialog", close), keepFocus(card)];
    },
    close,
  };
}
