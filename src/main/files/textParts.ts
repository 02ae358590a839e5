import type { TextPart } from "../../shared/files.ts";

/** The parts of the board's text that the page has handed over. */
export interface TextParts {
  add(more: readonly TextPart[]): void;
  /**
   * As they are now; the others are forgotten. Fails when one is missing: half a text would take the place of a whole
   * one.
   */
  take(keys: readonly string[]): string[];
}

export function createTextParts(): TextParts {
  let parts = new Map<string, string>();
  return {
    add(more) {
      for (const [key, text] of more) parts.set(key, text);
    },
    take(keys) {
      const texts = keys.map((key) => {
        const text = parts.get(key);
        if (typeof text !== "string") throw new Error("part");
        return text;
      });
      parts = new Map(keys.map((key, index) => [key, texts[index]!]));
      return texts;
    },
  };
}
