import type { MessageKey } from "../../language.ts";
import { element } from "../../ui/element.ts";
import { fluentIcon, type IconKey } from "../../ui/icons.ts";
import "../../ui/touched.ts";
import "./tool.css";

/** A glyph with its label; the class "on" shows it as in use. */
export function toolButton(icon: IconKey, label: MessageKey, press: () => void): HTMLButtonElement {
  const button = element(
    "button",
    { type: "button", class: "meeting-tool" },
    fluentIcon(icon),
    element("span", { "data-text": label }),
  );
  button.addEventListener("click", press);
  // A clicker or a stray Enter must not press again what a hand pressed last.
  button.addEventListener("mousedown", (event) => event.preventDefault());
  return button;
}
