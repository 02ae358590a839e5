import {
  directionOf,
  type LanguageCode,
  languageTag,
  normalizeLanguageCode,
} from "../../shared/languages.ts";
import { createTextLookup } from "../../shared/textLookup.ts";
import { loadTable, type MessageKey, tablesAtHand } from "../strings/index.ts";

export type { MessageKey };

const lookup = createTextLookup(tablesAtHand, loadTable);

export const currentLanguage = lookup.currentLanguage;

/** The text of a key in the current language, its "{0}", "{1}" and so on filled by the arguments in order. */
export function text(key: MessageKey, ...args: (string | number)[]): string {
  return lookup.text(key, ...args);
}

/** Once this has settled, the owners of texts on the page refill them. */
export async function setLanguage(code: string): Promise<void> {
  await lookup.setLanguage(code);
  // Tests of page logic run without a document.
  if (typeof document === "undefined") return;
  document.documentElement.lang = htmlLanguage(currentLanguage());
  document.documentElement.dir = writingDirection();
}

export const writingDirection = (): "ltr" | "rtl" => directionOf(currentLanguage());

/**
 * Refills every element below root that has its message key in "data-text". Controls without a text have one in
 * "data-name" for screen readers, and among several alike a "data-number".
 */
export function applyTexts(root: ParentNode): void {
  for (const element of root.querySelectorAll<HTMLElement>("[data-text]")) {
    const key = element.dataset.text;
    if (!key) continue;
    const filled = lookup.text(key);
    if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) {
      element.placeholder = filled;
    } else {
      element.textContent = filled;
    }
  }
  for (const control of root.querySelectorAll<HTMLElement>("[data-name]")) {
    const { name = "", number = "" } = control.dataset;
    const filled = lookup.text(name, number);
    control.ariaLabel = filled.includes(number) ? filled : `${filled} ${number}`;
  }
}

/** The language tag of a document in this language. */
export function htmlLanguage(code = "zh"): string {
  return languageTag(normalizeLanguageCode(code));
}

const textFonts: Partial<Record<LanguageCode, string>> = {
  zh: "Microsoft YaHei UI",
  zht: "Microsoft JhengHei UI, Microsoft JhengHei, Segoe UI",
  hi: "Nirmala UI, Mangal, Noto Sans Devanagari, Segoe UI",
  ja: "Yu Gothic UI, Meiryo UI, MS Gothic, Segoe UI",
  ko: "Malgun Gothic, Segoe UI",
  th: "Leelawadee UI, Tahoma, Noto Sans Thai, Segoe UI",
};

/** The fonts of texts on the board, the preferred one first. */
export function textFontFamilyFor(code: string): string {
  return textFonts[normalizeLanguageCode(code)] ?? "Segoe UI";
}

export const textFontFamily = (): string => textFontFamilyFor(currentLanguage());

/** Local time of the build as "2026-01-31T09:05:00"; empty when the page runs from source. */
export const buildStamp: string = import.meta.env.VITE_BUILD_STAMP ?? "";

/** The date and minute of a build stamp as a language writes them; empty for anything but a stamp. */
export function formatBuildDate(stamp: string, code: string = currentLanguage()): string {
  const parts = /^(\d{4})-(0[1-9]|1[0-2])-(\d\d)T(\d\d:\d\d)/.exec(stamp);
  if (!parts) return "";
  const [year, month, day] = [Number(parts[1]), Number(parts[2]), Number(parts[3])];
  const time = parts[4];
  const language = normalizeLanguageCode(code);
  switch (language) {
    case "ja":
    case "zh":
    case "zht":
      return `${year}年${month}月${day}日 ${time}`;
    case "ko":
      return `${year}년 ${month}월 ${day}일 ${time}`;
    case "de":
      return `${day}. ${monthName(month, language)} ${year} ${time}`;
    case "pt":
      return `${day} de ${monthName(month, language)} de ${year} ${time}`;
    case "vi":
      return `${time} ${day} ${monthName(month, language)}, ${year}`;
    case "en":
      return `${monthName(month, language)} ${day}, ${year} ${time}`;
    default:
      return `${day} ${monthName(month, language)} ${year} ${time}`;
  }
}

function monthName(month: number, language: LanguageCode): string {
  // Asked for together with a day, since several languages then put the name into another case.
  const format = new Intl.DateTimeFormat(language, {
    day: "numeric",
    month: "long",
    calendar: "gregory",
    timeZone: "UTC",
  });
  const parts = format.formatToParts(Date.UTC(2000, month - 1, 1));
  return parts.find((part) => part.type === "month")?.value ?? "";
}
