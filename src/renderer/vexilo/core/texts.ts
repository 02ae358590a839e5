// The tool's texts come from the host's table; the page's own language only sets its tag and direction.

import { directionOf, languageTag } from "../../../shared/languages.ts";
import { fillText } from "../../../shared/textLookup.ts";
import type { MessageKey } from "../../strings/index.ts";
import { api } from "./api.ts";

export type TextKey = Extract<MessageKey, `vexilo.${string}`>;

const queryLanguages = ["en", "bg", "ar", "zh"];

let language = "zh";
let table: Record<string, string> = {};
const listeners = new Set<(language: string) => void>();

export const currentLanguage = (): string => language;

/** The key itself stands for a text that is missing or empty. */
export const t = (key: TextKey, ...args: (string | number)[]): string =>
  fillText(table[key] || key, args, language);

/** Fills every element below root that names a key in "data-text" or, for its tooltip, in "data-title". */
export function applyTexts(root: ParentNode = document): void {
  for (const element of root.querySelectorAll<HTMLElement>("[data-text]:not([data-text=''])")) {
    const text = t(element.dataset.text as TextKey);
    if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) {
      element[element.hasAttribute("data-text-placeholder") ? "placeholder" : "value"] = text;
    } else {
      element.textContent = text;
    }
  }
  for (const element of root.querySelectorAll<HTMLElement>("[data-title]:not([data-title=''])")) {
    element.title = t(element.dataset.title as TextKey);
  }
}

function applyDocumentLang(lang: string): void {
  const root = document.documentElement;
  root.lang = languageTag(lang);
  root.dir = directionOf(lang);
  root.classList.toggle("vq-rtl", root.dir === "rtl");
}

/** Hears every change of language, but not the start; gives the function that ends this. */
export function onLanguageApplied(listener: (language: string) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Without a table the page shows its keys, and can still be used and closed. */
async function loadTable(): Promise<void> {
  try {
    const loaded = await api.getStrings?.();
    table = loaded && typeof loaded === "object" ? loaded : {};
  } catch (error) {
    console.error("[i18n] no texts", error);
  }
}

function showTexts(): void {
  applyDocumentLang(language);
  applyTexts();
  document.documentElement.dataset.i18nReady = "1";
}

async function refreshI18n(): Promise<void> {
  await loadTable();
  showTexts();
  for (const listener of [...listeners]) {
    try {
      listener(language);
    } catch (error) {
      console.error("[i18n] listener", error);
    }
  }
  window.dispatchEvent(new CustomEvent("vexilo-language", { detail: { language } }));
}

export async function initI18n(): Promise<void> {
  const asked = new URLSearchParams(location.search).get("lang") ?? "";
  language = queryLanguages.includes(asked) ? asked : (await api.getLanguage?.().catch(() => "")) || "zh";
  api.onLanguageChange?.((change) => {
    language = change.language || "zh";
    void refreshI18n();
  });
  await loadTable();
  showTexts();
}
