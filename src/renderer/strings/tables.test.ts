/*
 * Loads the table of each language code and holds it against the English one, key by key.
 */
import { expect, test } from "vitest";
import { languageCodes } from "../../shared/languages.ts";
import { en, type MessageKey } from "./en.ts";
import { loadTable } from "./index.ts";

/**
 * Sorted and without duplicates, so a translation may reorder or repeat placeholders: "{1} {0}
 * {1}" gives "{0} {1}". Without a match the result is "".
 */
const all = (text: string, pattern: RegExp) => [...new Set(text.match(pattern))].sort().join(" ");

/** What a translation may not lose: placeholders, line breaks, leading blanks, and the marks and tags of a prompt. */
function frame(text: string) {
  return {
    placeholders: all(text, /\{\d\}/g),
    lineBreaks: text.split("\n").length - 1,
    leadingBlanks: text.length - text.trimStart().length,
    marks: all(text, /\[\[\w+\]\]|<\/?[a-z]+\d?\b|\bdata-[a-z]+/g),
  };
}

test.each(languageCodes)("table %s follows the English one", async (code) => {
  const table = await loadTable(code);
  const keys = Object.keys(en) as MessageKey[];
  // Compares arrays, so the order of the keys counts too.
  expect(Object.keys(table)).toEqual(keys);
  for (const key of keys) {
    expect(table[key].trim(), key).not.toBe("");
    expect(frame(table[key]), key).toEqual(frame(en[key]));
  }
  expect(table["ai_answer.reply_marks"]).toMatch(/^[^\n]+\n\[\[start\]\]\n\[\[end\]\]$/);
});
