/*
 * A button with the chosen language's own name, and a grid of all languages to choose another.
 *   const picker = createLanguagePicker(settings.language);
 *   row.append(picker.root);   picker.value
 * It removes its grid by itself once the button has left the page.
 */
import { isSupportedLanguage, type LanguageCode, languageCodes } from "../../../shared/languages.ts";
import { applyTexts, htmlLanguage } from "../language.ts";
import { element } from "./element.ts";
import { holdEscape } from "./escape.ts";
import { keepFocus } from "./focus.ts";
import "./languagePicker.css";
import { onPressOutside } from "./pressOutside.ts";

export interface LanguagePickerOptions {
  /** 2 to 4; 4 when not given. */
  columns?: number;
  /** After the user chose a language. */
  onChange?(code: LanguageCode): void;
}

export interface LanguagePicker {
  root: HTMLElement;
  value: LanguageCode;
  /** A code that is no language's chooses "zh". */
  setValue(code: string): void;
  /** After a language change. */
  refreshLabels(): void;
  dispose(): void;
}

export function createLanguagePicker(initial: string, options: LanguagePickerOptions = {}): LanguagePicker {
  const columns = Math.min(4, Math.max(2, options.columns ?? 4));
  const trigger = element("button", {
    type: "button",
    class: "lang-picker-trigger",
    "aria-haspopup": "listbox",
  });
  const root = element("div", { class: "lang-picker", "data-columns": columns }, trigger);
  const choices = languageCodes.map((code) =>
    element("button", {
      type: "button",
      class: "lang-picker-option",
      role: "option",
      "data-code": code,
      "data-text": `menu.lang_${code}`,
      lang: htmlLanguage(code),
    }),
  );
  const grid = element("div", { class: "lang-picker-grid", role: "listbox" }, ...choices);
  const list = element("div", { class: "lang-picker-flyout", "data-columns": columns, hidden: true }, grid);
  let chosen: LanguageCode = "zh";
  let release = () => {};

  function setValue(code: string): void {
    chosen = isSupportedLanguage(code) ? code : "zh";
    refreshLabels();
  }

  function refreshLabels(): void {
    trigger.dataset.text = `menu.lang_${chosen}`;
    trigger.lang = htmlLanguage(chosen);
    applyTexts(root);
    applyTexts(list);
    for (const choice of choices) {
      const selected = choice.dataset.code === chosen;
      choice.classList.toggle("selected", selected);
      choice.ariaSelected = String(selected);
    }
  }

  function open(): void {
    refreshLabels();
    list.hidden = false;
    place();
    const releases = [
      holdEscape("popup", close),
      keepFocus(
        list,
        choices.find((choice) => choice.dataset.code === chosen),
      ),
      onPressOutside([root, list], "", close, "first"),
    ];
    release = () => {
      for (const one of releases) one();
    };
  }

  function close(): void {
    if (list.hidden) return;
    release();
    list.hidden = true;
  }

  function place(): void {
    if (list.hidden) return;
    const button = trigger.getBoundingClientRect();
    const width = Math.min(
      columns * (columns === 4 ? 124 : 118) + 12,
      Math.max(columns * 110 + 12, window.innerWidth - 2 * margin),
    );
    list.style.width = `${width}px`;
    const height = list.offsetHeight;
    const lowest = window.innerHeight - margin - height;
    const above = button.top - gap - height;
    let top = button.bottom + gap;
    if (top > lowest) top = above >= margin ? above : Math.max(margin, lowest);
    list.style.top = `${top}px`;
    list.style.left = `${Math.max(margin, Math.min(button.left, window.innerWidth - width - margin))}px`;
  }

  function dispose(): void {
    close();
    watch.disconnect();
    window.removeEventListener("resize", place);
    list.remove();
  }

  // A dialog that rebuilds its content drops the button without a word.
  let placed = false;
  const watch = new MutationObserver(() => {
    if (placed && !root.isConnected) dispose();
    placed ||= root.isConnected;
  });

  trigger.addEventListener("click", (event) => {
    event.stopPropagation();
    if (list.hidden) open();
    else close();
  });
  for (const [index, choice] of choices.entries()) {
    choice.addEventListener("click", (event) => {
      event.stopPropagation();
      setValue(languageCodes[index] ?? "zh");
      close();
      options.onChange?.(chosen);
    });
  }
  window.addEventListener("resize", place);
  document.body.append(list);
  watch.observe(document.body, { childList: true, subtree: true });
  setValue(initial);

  return {
    root,
    get value() {
      return chosen;
    },
    set value(code) {
      setValue(code);
    },
    setValue,
    refreshLabels,
    dispose,
  };
}

/** Distances in px from the window's edges and from the button. */
const margin = 8;
const gap = 4;
