import { expect, test } from "vitest";
import { en, type MessageKey } from "./en.ts";
import { messageTables } from "./index.ts";

/** What a translation may not lose: placeholders, line breaks and the blanks that part it from what stands before. */
function frame(text: string) {
  return {
    placeholders: [...new Set(text.match(/\{\d\}/g))].sort().join(""),
    lineBreaks: text.split("\n").length - 1,
    leadingBlanks: text.length - text.trimStart().length,
  };
}

test.each(Object.entries(messageTables))("table %s follows the English one", (_code, table) => {
  const keys = Object.keys(en) as MessageKey[];
  expect(Object.keys(table)).toEqual(keys);
  for (const key of keys) {
    expect(table[key].trim(), key).not.toBe("");
    expect(frame(table[key]), key).toEqual(frame(en[key]));
  }
});

test.each(Object.entries(messageTables))(
  "table %s ends the reply marks with an empty pair",
  (_code, table) => {
    expect(table["ai_answer.reply_marks"]).toMatch(/^[^\n]+\n\[\[start\]\]\n\[\[end\]\]$/);
  },
);
