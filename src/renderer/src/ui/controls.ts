/*
 * The controls that several panels share. Texts are message keys, filled by `applyTexts`.
 *   textButton("dialog.ok", save, "primary");   iconButton("dismiss", "dialog.close", close);
 *   const slider = createSlider({ min: 10, max: 120, step: 2 }, showValue);   slider.value
 *   element("select", { class: "select" });   element("input", { class: "text-field" });
 *   createSwitch("settings.run_at_startup").input.checked;   createChoice([["lan", "settings.share_mode_lan"]]).value
 */
import type { MessageKey } from "../language.ts";
import "./controls.css";
import { element } from "./element.ts";
import { type IconKey, setIcon } from "./icons.ts";
import "./touched.ts";

export function textButton(
  key: MessageKey,
  press: () => void,
  look: "plain" | "primary" = "plain",
): HTMLButtonElement {
  const button = element("button", { type: "button", class: `text-button ${look}`, "data-text": key });
  button.addEventListener("click", press);
  return button;
}

export function iconButton(
  icon: IconKey,
  name: MessageKey,
  press: (event: Event) => void,
): HTMLButtonElement {
  const button = element("button", { type: "button", class: "icon-button", "data-name": name });
  setIcon(button, icon);
  button.addEventListener("click", press);
  return button;
}

/** A slider as wide as its place; `changed` runs while it moves under the hand. */
export function createSlider(
  range: { min: number; max: number; step: number },
  changed: (value: number) => void,
): HTMLInputElement {
  const slider = element("input", { type: "range", class: "slider", ...range });
  slider.addEventListener("input", () => changed(slider.valueAsNumber));
  return slider;
}

interface Switch {
  root: HTMLElement;
  input: HTMLInputElement;
}

export function createSwitch(key: MessageKey): Switch {
  const input = element("input", { type: "checkbox", role: "switch", class: "switch" });
  return {
    root: element("label", { class: "switch-row" }, element("span", { "data-text": key }), input),
    input,
  };
}

interface Choice<Value extends string> {
  root: HTMLElement;
  value: Value;
}

/** A few choices side by side, exactly one of them chosen: first the value, then its message key. */
export function createChoice<Value extends string>(
  options: readonly [readonly [Value, MessageKey], ...(readonly [Value, MessageKey])[]],
  changed?: (value: Value) => void,
): Choice<Value> {
  const name = crypto.randomUUID();
  const inputs = options.map(([value], index) =>
    element("input", { type: "radio", name, value, checked: index === 0 }),
  );
  const root = element(
    "div",
    { class: "choice", role: "radiogroup" },
    ...options.map(([, key], index) =>
      element("label", {}, inputs[index] ?? "", element("span", { "data-text": key })),
    ),
  );
  const chosen = () => options[inputs.findIndex((input) => input.checked)]?.[0] ?? options[0][0];
  root.addEventListener("change", () => changed?.(chosen()));
  return {
    root,
    get value() {
      return chosen();
    },
    set value(next) {
      for (const input of inputs) input.checked = input.value === next;
    },
  };
}
