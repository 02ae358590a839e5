/*
 * A button with the chosen language's own name, and a grid of all languages to choose another.
 *   const picker = createLanguagePicker(settings.language);
 *   row.append(picker.root);   picker.value
 */
import { isSupportedLanguage, type LanguageCode, languageCodes } from "../../../shared/languages.ts";
import { htmlLanguage, text } from "../language.ts";
import { element } from "./element.ts";
import { holdEscape } from "./escape.ts";
import { keepFocus } from "./focus.ts";
import "./languagePicker.css";
import { clamp } from "../../../shared/clamp.ts";
import { keepWithin } from "./place.ts";
import { onPressOutside } from "./pressOutside.ts";

interface LanguagePickerOptions {
  /** 2 to 4; 4 when not given. */
  columns?: number;
  /** After the user chose a language. */
  onChange?(code: LanguageCode): void;
}

interface LanguagePicker {
  root: HTMLElement;
  value: LanguageCode;
}

export function createLanguagePicker(initial: string, options: LanguagePickerOptions = {}): LanguagePicker {
  const columns = clamp(options.columns ?? 4, 2, 4);
  const trigger = element("button", {
    type: "button",
    class: "lang-picker-trigger",
    "aria-haspopup": "listbox",
  });
  const root = element("div", { class: "lang-picker", "data-columns": columns }, trigger);
  const choices = languageCodes.map((code) => {
    const choice = element(
      "button",
      {
        type: "button",
        class: "lang-picker-option",
        role: "option",
        "data-code": code,
        lang: htmlLanguage(code),
      },
      ownName(code),
    );
    choice.addEventListener("click", (event) => {
      event.stopPropagation();
      choose(code);
      close();
      options.onChange?.(code);
    });
    return choice;
  });
  const grid = element("div", { class: "lang-picker-grid", role: "listbox" }, ...choices);
  const list = element("div", { class: "lang-picker-flyout", "data-columns": columns }, grid);
  let chosen: LanguageCode = "zh";
  let release = () => {};

  function choose(code: LanguageCode): void {
    chosen = code;
    trigger.textContent = ownName(code);
    trigger.lang = htmlLanguage(code);
    for (const choice of choices) {
      const selected = choice.dataset.code === code;
      choice.classList.toggle("selected", selected);
      choice.ariaSelected = String(selected);
    }
  }

  function open(): void {
    document.body.append(list);
    place();
    window.addEventListener("resize", place);
    // The dialog around the button may close or rebuild its content without a word.
    const watch = new MutationObserver(() => {
      if (!root.checkVisibility()) close();
    });
    watch.observe(document.body, { childList: true, subtree: true, attributeFilter: ["hidden"] });
    const releases = [
      holdEscape("popup", close),
      keepFocus(
        list,
        choices.find((choice) => choice.dataset.code === chosen),
      ),
      onPressOutside([root, list], "", close, "first"),
      () => window.removeEventListener("resize", place),
      () => watch.disconnect(),
    ];
    release = () => {
      for (const one of releases) one();
    };
  }

  function close(): void {
    if (!list.isConnected) return;
    release();
    list.remove();
  }

  function place(): void {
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
    list.style.left = `${keepWithin(button.left, width, window.innerWidth, margin)}px`;
  }

  trigger.addEventListener("click", (event) => {
    event.stopPropagation();
    if (list.isConnected) close();
    else open();
  });
  choose(isSupportedLanguage(initial) ? initial : "zh");

  return {
    root,
    get value() {
      return chosen;
    },
    set value(code) {
      choose(code);
    },
  };
}

/** The same in every language, so that everybody finds their own. */
const ownName = (code: LanguageCode) => text(`menu.lang_${code}`);

/** Distances in px from the window's edges and from the button. */
const margin = 8;
const gap = 4;
