import { type LanguageCode, normalizeLanguageCode } from "./languages.ts";

type TextTable = Readonly<Record<string, string>>;

/**
 * Between letters that run from the right, the pieces of a path, an address or a file's name would change places.
 * The marks hold only to the end of a line.
 */
const keepOrder = (arg: string) =>
  arg
    .replace(/^.*(?:[/\\].*|\.[a-z]\w*)$/gim, "\u2066$&\u2069")
    // A folder with an Arabic name would draw what follows it to its left.
    .replace(/(?<=\p{Script=Arabic}[^/\\\n]*)[/\\]/gu, "\u200e$&");

/** Arguments fill "{0}", "{1}" and so on in order, so an earlier one may bring in a later one's place. */
export function fillText(entry: string, args: readonly (string | number)[], language: string): string {
  const shown = args.map(String).map((arg) => (language === "ar" ? keepOrder(arg) : arg));
  // The replacement is a function because "$&" in a plain one would be expanded.
  return shown.reduce((filled, arg, index) => filled.replaceAll(`{${index}}`, () => arg), entry);
}

/**
 * Looks texts up by message key: in the current language, then in Simplified Chinese, then the key itself.
 * A table that is not at hand is loaded when its language is chosen.
 */
export function createTextLookup(
  atHand: Partial<Record<LanguageCode, TextTable>>,
  load: (code: LanguageCode) => Promise<TextTable>,
) {
  const tables = { ...atHand };
  let current: LanguageCode = "zh";
  let wanted: LanguageCode = current;

  return {
    /** Any code that is not a known one selects "zh". Takes effect at once where the table is at hand. */
    async setLanguage(code: string): Promise<void> {
      const language = normalizeLanguageCode(code);
      wanted = language;
      try {
        tables[language] ??= await load(language);
      } catch (error) {
        console.error(`[texts] no table for "${language}"`, error);
      }
      if (wanted === language) current = language;
    },

    currentLanguage: (): LanguageCode => current,

    text: (key: string, ...args: (string | number)[]): string =>
      fillText(tables[current]?.[key] ?? tables.zh?.[key] ?? key, args, current),

    /** Every text of the current language, with the Chinese one where it has none. */
    table: (): Record<string, string> => ({ ...tables.zh, ...tables[current] }),
  };
}
