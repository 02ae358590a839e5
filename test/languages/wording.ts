// Tells from the message tables whether a text on the screen belongs to the chosen language.

import { loadTable } from "../../src/renderer/strings/index.ts";
import { type LanguageCode, languageCodes } from "../../src/shared/languages.ts";

function recognizer(entries: string[]): (text: string) => boolean {
  const whole = new Set(entries.map((entry) => entry.trim()));
  const patterns = [...whole]
    .filter((entry) => /\{\d\}/.test(entry))
    .map((entry) => entry.replace(/[.*+?^$()|[\]\\]/g, "\\$&").replace(/\{\d\}/g, ".*"));
  const filled = new RegExp(`^(?:${patterns.join("|")})$`, "s");
  return (text) => whole.has(text) || filled.test(text);
}

const tables = await Promise.all(languageCodes.map(loadTable));
const keys = new Set(Object.keys(tables[0]!));
const speaks = new Map(languageCodes.map((code, index) => [code, recognizer(Object.values(tables[index]!))]));

/** What is wrong with the text; numbers, names and whatever else stands in no table pass. */
export function wrongWords(text: string, language: LanguageCode): string[] {
  if (text.match(/\w+(\.\w+)+/g)?.some((word) => keys.has(word))) return [`"${text}" is a key`];
  if (speaks.get(language)!(text)) return [];
  const parts = text.split(" · ");
  if (parts.length > 1) return parts.flatMap((part) => wrongWords(part, language));
  const other = languageCodes.find((code) => speaks.get(code)!(text));
  if (other) return [`"${text}" is from the table ${other}`];
  const writesHan = ["zh", "zht", "ja"].includes(language);
  return !writesHan && /\p{Script=Han}/u.test(text) ? [`"${text}" is Chinese`] : [];
}
