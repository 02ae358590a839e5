// Prompts ask the chat model to write its answer between these two marks.

const startMark = "[[start]]";
const endMark = "[[end]]";

/** Where the inside of each pair of marks lies, from the last pair to the first. Later words may name one mark again. */
export function* markedSpans(text: string): Generator<{ from: number; to: number }> {
  let limit = text.length;
  while (limit > 0) {
    const end = text.lastIndexOf(endMark, limit - 1);
    const start = end < 0 ? -1 : text.lastIndexOf(startMark, end);
    if (start < 0) return;
    yield { from: start + startMark.length, to: text.indexOf(endMark, start) };
    limit = start;
  }
}

/**
 * The inside of the last pair of marks of which `clean` leaves something. "" when all pairs are empty, as the one at
 * the end of our own prompts is; null without a pair. The marks of an answer have lines of their own, and only without
 * such marks do others count: a remark after it may quote them in a sentence.
 */
export function lastMarked(text: string, clean = (inner: string) => inner.trim()): string | null {
  const pairs = [...markedSpans(text)].map(({ from, to }) => text.slice(from, to));
  const onLines = pairs.filter((inner) => inner.includes("\n"));
  for (const inner of [...onLines, ...pairs]) {
    const words = clean(inner);
    if (words) return words;
  }
  return pairs.length > 0 ? "" : null;
}

/** Models put markup into a code block, or escape it, some of them twice. */
export function markupOf(inner: string, decode: (text: string) => string): string {
  const lines = inner.split("\n").filter((line) => !line.trim().startsWith("```"));
  let text = lines.join("\n").trim();
  const escaped = () => !text.includes("<") && /&(amp;)?lt;/i.test(text);
  for (let round = 0; round < 2 && escaped(); round++) text = decode(text);
  return text;
}

export const holdsTags = (text: string): boolean => /<\/?[a-z]/i.test(text);

/** The last marked markup. Words count only if no pair has tags, for a chat page may show all in one line. */
export function lastMarkup(text: string, decode: (text: string) => string): string | null {
  const read = (inner: string) => markupOf(inner, decode);
  function readTags(inner: string): string {
    const markup = read(inner);
    return holdsTags(markup) ? markup : "";
  }
  return lastMarked(text, readTags) || lastMarked(text, read);
}

/** What stands behind a start mark that no end mark follows, as in a reply that broke off. */
export function unclosedPart(text: string): string {
  const start = text.lastIndexOf(startMark);
  return start > text.lastIndexOf(endMark) ? text.slice(start + startMark.length) : "";
}

export const withoutMarks = (text: string): string => text.replaceAll(startMark, "").replaceAll(endMark, "");
