/*
 * The tool's controls. A caption is a message key, which follows the language, or `{ fixed: "VID" }`.
 *   button("vexilo.common.apply", apply, { id: "hk-apply", "data-needs-device": true })
 *   label("vexilo.hk.side_left")                                  // give it a width and a height
 *   const { root, input } = option("radio", { fixed: "90°" }, { name: "rotation", value: 1 });
 * A button rests while the promise of its action is open; one that another press may take back gives none.
 * Captions shrink to their box. "data-needs-device" disables a button while no frame is connected.
 * Further classes (controls.css): "primary" and "on" for buttons; "field", "rule", "rule upright", "error".
 */
import { type TextKey, t } from "../core/texts.ts";
import { element } from "./dom.ts";
import { fitted } from "./fitText.ts";
import { oneAtATime } from "./oneAtATime.ts";

export type Caption = TextKey | { fixed: string };
type Attributes = Readonly<Record<string, string | number | boolean>>;

export function setCaption(target: HTMLElement, caption: Caption): void {
  if (typeof caption === "string") target.dataset.text = caption;
  else delete target.dataset.text;
  target.textContent = typeof caption === "string" ? t(caption) : caption.fixed;
}

function captioned<Made extends HTMLElement>(made: Made, className: string, caption: Caption): Made {
  made.classList.add(className);
  setCaption(made, caption);
  return fitted(made);
}

export function button(caption: Caption, onClick: () => unknown, attributes: Attributes = {}) {
  const made = captioned(element("button", { type: "button", ...attributes }), "btn", caption);
  const press = oneAtATime()(onClick);
  made.addEventListener("click", () => void press());
  return made;
}

export const label = (caption: Caption, attributes: Attributes = {}) =>
  captioned(element("span", attributes), "label", caption);

/** The attributes are the input's. */
export function option(type: "radio" | "checkbox", caption: Caption, attributes: Attributes = {}) {
  const input = element("input", { type, class: `mark ${type}`, ...attributes });
  const text = label(caption);
  return { root: element("label", { class: "option" }, input, text), input, text };
}

/** Looks like an option but keeps no state of its own, and leaves the shortcuts working while it has the focus. */
export function optionButton(
  role: "radio" | "checkbox",
  caption: Caption,
  onClick: () => unknown,
  attributes: Attributes = {},
) {
  const text = label(caption);
  const mark = element("span", { class: `mark ${role}` });
  const root = element("button", { type: "button", class: "option", role, ...attributes }, mark, text);
  root.addEventListener("click", () => void onClick());
  return { root, text, setChecked: (on: boolean) => root.setAttribute("aria-checked", String(on)) };
}
