/*
 * The frame of a modal dialog: backdrop, title, scrolling body, and Cancel and OK at its foot.
 *   const dialog = createDialog({ id: "bg-backdrop", title: "dialog.bg_color_title", width: 876, height: 600,
 *     accept: save, dismiss: restore });
 *   dialog.body.append(cards); dialog.open();
 * Every way out but OK is `dismiss`: Cancel, Escape, a press beside the dialog and another panel opening.
 */
import { applyTexts, type MessageKey } from "../language.ts";
import { textButton } from "./controls.ts";
import "./dialog.css";
import { element } from "./element.ts";
import { holdEscape } from "./escape.ts";
import { keepFocus } from "./focus.ts";
import { onPressBeside } from "./pressOutside.ts";

interface DialogOptions {
  /** Element id of the backdrop. */
  id: string;
  title: MessageKey;
  /** Largest size in px; the dialog always leaves 24 px of the window free around it. */
  width: number;
  height: number;
  /** In the place of Cancel and OK. */
  buttons?: HTMLElement[];
  /** After the dialog hid by OK. */
  accept?(): void;
  /** After it hid in any other way. */
  dismiss?(): void;
}

interface Dialog {
  box: HTMLElement;
  body: HTMLElement;
  open(): void;
  dismiss(): void;
  isOpen(): boolean;
  /** Refills the texts in the current language. */
  apply(): void;
}

export function createDialog(options: DialogOptions): Dialog {
  const title = element("h2", { id: `${options.id}-title`, "data-text": options.title });
  const body = element("div", { class: "dialog-body" });
  const foot = element(
    "footer",
    { class: "dialog-foot" },
    ...(options.buttons ?? [
      textButton("dialog.cancel", dismiss),
      textButton("dialog.ok", accept, "primary"),
    ]),
  );
  const box = element(
    "div",
    { class: "dialog", role: "dialog", "aria-modal": "true", "aria-labelledby": title.id, tabindex: -1 },
    element("header", { class: "dialog-head" }, title),
    body,
    foot,
  );
  box.style.setProperty("--dialog-width", `${options.width}px`);
  box.style.setProperty("--dialog-height", `${options.height}px`);
  const backdrop = element("div", { id: options.id, class: "dialog-backdrop", hidden: true }, box);
  let release = () => {};

  function open(): void {
    if (isOpen()) return;
    backdrop.hidden = false;
    const releases = [holdEscape("dialog", dismiss), keepFocus(box)];
    release = () => {
      for (const one of releases) one();
    };
  }

  function hide(): void {
    release();
    backdrop.hidden = true;
  }

  function accept(): void {
    if (!isOpen()) return;
    hide();
    options.accept?.();
  }

  function dismiss(): void {
    if (!isOpen()) return;
    hide();
    options.dismiss?.();
  }

  const isOpen = () => !backdrop.hidden;

  onPressBeside(backdrop, dismiss);
  document.body.append(backdrop);
  return { box, body, open, dismiss, isOpen, apply: () => applyTexts(backdrop) };
}
