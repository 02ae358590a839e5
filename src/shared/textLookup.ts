import { type LanguageCode, normalizeLanguageCode } from "./languages.ts";

export type TextTable = Readonly<Record<string, string>>;

/** Looks texts up by message key: in the current language, then in Simplified Chinese, then the key itself. */
export function createTextLookup(tables: Partial<Record<LanguageCode, TextTable>>) {
  let current: LanguageCode = "zh";

  return {
    /** Any code that is not a known one selects "zh". */
    setLanguage(code: string): void {
      current = normalizeLanguageCode(code);
    },

    currentLanguage: (): LanguageCode => current,

    /** Arguments fill "{0}", "{1}" and so on in order, so an earlier one may bring in a later one's place. */
    text(key: string, ...args: (string | number)[]): string {
      const entry = tables[current]?.[key] ?? tables.zh?.[key] ?? key;
      // The replacement is a function because "$&" in a plain one would be expanded.
      return args.reduce<string>(
        (filled, arg, index) => filled.replaceAll(`{${index}}`, () => String(arg)),
        entry,
      );
    },

    /** Every text of the current language, with the Chinese one where it has none. */
    table: (): Record<string, string> => ({ ...tables.zh, ...tables[current] }),
  };
}

export type TextLookup = ReturnType<typeof createTextLookup>;
