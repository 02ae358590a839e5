/**
 * A text that is being scanned. Replies are foreign and may leave a thousand things open: where each kind of closer
 * stands is looked up once, instead of by every opener.
 */
export function createSource(text: string) {
  const places = new Map<RegExp, number[]>();
  const remembered = new Map<object, Map<number, number>>();

  function placesOf(pattern: RegExp): number[] {
    const found: number[] = [];
    for (const match of text.matchAll(pattern)) if (match[1] === undefined) found.push(match.index);
    places.set(pattern, found);
    return found;
  }

  return {
    text,

    /** What a sticky pattern matches here. */
    match(pattern: RegExp, at: number): RegExpExecArray | null {
      pattern.lastIndex = at;
      return pattern.exec(text);
    },

    /** Where a global pattern next matches, or Infinity. A match of its first group is only something to skip. */
    next(pattern: RegExp, from: number): number {
      const found = places.get(pattern) ?? placesOf(pattern);
      let [low, high] = [0, found.length];
      while (low < high) {
        const middle = (low + high) >> 1;
        if (found[middle]! < from) low = middle + 1;
        else high = middle;
      }
      return found[low] ?? Infinity;
    },

    /** Notes from place to place, one table for each subject. */
    notes(subject: object): Map<number, number> {
      if (!remembered.has(subject)) remembered.set(subject, new Map());
      return remembered.get(subject)!;
    },
  };
}

export type Source = ReturnType<typeof createSource>;
