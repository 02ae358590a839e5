export const languageCodes = [
  "ar",
  "bg",
  "zh",
  "zht",
  "nl",
  "en",
  "fr",
  "de",
  "hi",
  "id",
  "it",
  "ja",
  "ko",
  "pl",
  "pt",
  "ru",
  "es",
  "th",
  "tr",
  "uk",
  "vi",
] as const;

export type LanguageCode = (typeof languageCodes)[number];

export function isSupportedLanguage(code: string): code is LanguageCode {
  return (languageCodes as readonly string[]).includes(code);
}

/** The code trimmed and lower-cased when it is a supported one, else "zh". */
export function normalizeLanguageCode(code: string): LanguageCode {
  const known = code.trim().toLowerCase();
  return isSupportedLanguage(known) ? known : "zh";
}

export const directionOf = (language: string): "rtl" | "ltr" => (language === "ar" ? "rtl" : "ltr");

const languageTags: Record<string, string> = { zh: "zh-CN", zht: "zh-TW" };

/** What a document's "lang" says for one of our codes. */
export const languageTag = (code: string): string => languageTags[code] ?? code;
