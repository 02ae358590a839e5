/*
 * Dialogs and full-window views above the page.
 *   const layer = pushLayer({ dialogClass: "dlg-dust", content: dialogParts(title, [body], [ok]), onClose });
 *   pushLayer({ full: true, coverTaskbar: true, content: [stage] });
 *   layer.close();
 *   alertBox(t("vexilo.adv.read_fail"));    if (await confirmBox(t("vexilo.cal.save_tips"))) …
 */
import { keepFocus } from "../../src/ui/focus.ts";
import { api } from "../core/api.ts";
import { applyTexts } from "../core/texts.ts";
import { button, type Caption, setCaption } from "./controls.ts";
import { $, element } from "./dom.ts";

interface LayerSpec {
  content: readonly Node[];
  /** Fills the window. Every dialog stands above every such layer, whichever came first. */
  full?: boolean;
  dialogClass?: string;
  /** Full layers only: the window covers its whole display meanwhile. */
  coverTaskbar?: boolean;
  /** Called once the layer is in the page. */
  bind?(root: HTMLElement, layer: Layer): void;
  /** Called once, however the layer is closed, while it is still in the page. */
  onClose?(): void;
  closeOnEscape?: boolean;
}

interface Layer {
  readonly root: HTMLElement;
  readonly spec: LayerSpec;
  /** Closes this layer wherever it stands; nothing when it is closed already. */
  close(): void;
}

const stack: Layer[] = [];
export const layers: readonly Layer[] = stack;

const ignore = () => {};

export function pushLayer(spec: LayerSpec): Layer {
  const root = element("div", { class: spec.full ? "layer full" : "layer modal" });
  const box = spec.full
    ? root
    : root.appendChild(
        element("div", { class: `dialog ${spec.dialogClass ?? ""}`, role: "dialog", "aria-modal": "true" }),
      );
  box.tabIndex = -1;
  box.append(...spec.content);
  applyTexts(root);
  ($("#layers") ?? document.body).append(root);

  const covers = spec.full && spec.coverTaskbar;
  const releaseFocus = spec.full && topLayer()?.root.matches(".modal") ? ignore : keepFocus(box);
  const layer: Layer = {
    root,
    spec,
    close() {
      if (!stack.includes(layer)) return;
      stack.splice(stack.indexOf(layer), 1);
      releaseFocus();
      try {
        spec.onClose?.();
      } finally {
        if (covers) api.leaveOverlayFullscreen().catch(ignore);
        root.remove();
      }
    },
  };
  stack.push(layer);
  if (covers) api.enterOverlayFullscreen().catch(ignore);
  spec.bind?.(root, layer);
  return layer;
}

/** The layer that is seen in front. */
export const topLayer = (): Layer | undefined => stack.findLast(({ spec }) => !spec.full) ?? stack.at(-1);

/** One press closes the layer in front and goes no further; without a layer `otherwise` runs. */
export function installEscape(otherwise?: () => void): void {
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== "Escape") return;
    const layer = topLayer();
    if (!layer && !otherwise) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event.repeat) return;
    if (!layer) otherwise?.();
    else if (layer.spec.closeOnEscape !== false) layer.close();
  };
  window.addEventListener("keydown", onKey, true);
}

/** A dialog's title bar, body and row of buttons. The body is a positioned box that takes the room that is left. */
export function dialogParts(title: Caption, body: readonly Node[], buttons: readonly Node[] = []): Node[] {
  const head = element("h2", { class: "dlg-title" });
  setCaption(head, title);
  const foot = buttons.length > 0 ? [element("div", { class: "dlg-foot" }, ...buttons)] : [];
  return [head, element("div", { class: "dlg-body" }, ...body), ...foot];
}

function messageBox(title: Caption, text: string, buttons: HTMLElement[], onClose = ignore): Layer {
  const content = dialogParts(title, [element("p", { class: "message" }, text)], buttons);
  return pushLayer({ dialogClass: "dlg-message", content, onClose });
}

export function alertBox(text: string): Layer {
  const ok = button("vexilo.dialog.ok", () => layer.close(), { class: "primary" });
  const layer = messageBox("vexilo.dialog.tip", text, [ok]);
  ok.focus({ focusVisible: false });
  return layer;
}

/** Escape answers no. */
export function confirmBox(text: string, title?: string): Promise<boolean> {
  return new Promise((answer) => {
    let agreed = false;
    const agree = () => {
      agreed = true;
      layer.close();
    };
    const buttons = [
      button("vexilo.dialog.no", () => layer.close()),
      button("vexilo.dialog.yes", agree, { class: "primary" }),
    ];
    const layer = messageBox(title ? { fixed: title } : "vexilo.dialog.tip", text, buttons, () =>
      answer(agreed),
    );
  });
}
