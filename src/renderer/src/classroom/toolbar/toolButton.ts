import { type MessageKey, text } from "../../language.ts";
import { element } from "../../ui/element.ts";
import { type IconKey, setIcon } from "../../ui/icons.ts";
import "../tool.css";

/** A glyph above its label, for a panel's own actions; the name tells it from the others of its panel. */
export function toolButton(
  name: string,
  icon: IconKey,
  label: MessageKey,
  press: () => void,
): HTMLButtonElement {
  const button = element(
    "button",
    { type: "button", class: "tool", "data-action": name },
    element("span", { class: "glyph" }),
    element("span", { class: "label" }),
  );
  relabel(button, icon, label);
  button.addEventListener("click", press);
  return button;
}

export function relabel(button: HTMLButtonElement, icon: IconKey, key: MessageKey): void {
  setIcon(button.querySelector<HTMLElement>(".glyph")!, icon);
  const label = button.querySelector<HTMLElement>(".label")!;
  label.dataset.text = key;
  label.textContent = text(key);
  // Where there is no room for the label it is hidden.
  button.dataset.name = key;
  button.ariaLabel = text(key);
}
