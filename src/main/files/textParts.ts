/** The parts of the board's text that the page has handed over. */
export interface TextParts {
  /** A later part with the same key replaces it. */
  set(key: string, text: string): void;
  /**
   * As they are now; the others are forgotten. Fails when one is missing: half a text would take the place of a whole
   * one.
   */
  take(keys: readonly string[]): string[];
}

export function createTextParts(): TextParts {
  let parts = new Map<string, string>();
  return {
    set(key, text) {
      parts.set(key, text);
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
