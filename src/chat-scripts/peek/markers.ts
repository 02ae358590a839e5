// The numbers and bullets that stand before the items of a list.

const firstLetters: Record<string, string> = {
  "lower-alpha": "a",
  "lower-latin": "a",
  "upper-alpha": "A",
  "upper-latin": "A",
};

function written(number: number, style: string | undefined): string {
  const first = number > 0 && number <= 26 && style && firstLetters[style];
  return first ? String.fromCharCode(first.charCodeAt(0) + number - 1) : String(number);
}

const itemsOf = (list: Element) =>
  [...list.children].filter((child) => child.matches("li")) as HTMLLIElement[];

function numberOf(item: Element, list: Element): number {
  const items = itemsOf(list);
  const { reversed = false, start = 1 } = list as Partial<HTMLOListElement>;
  let number = reversed && !list.hasAttribute("start") ? items.length : start;
  for (const one of items) {
    if (one.hasAttribute("value")) number = one.value;
    if (one === item) break;
    number += reversed ? -1 : 1;
  }
  return number;
}

const quoted = String.raw`"(?:[^"\\]|\\.)*"`;
const drawnParts = new RegExp(
  String.raw`url\(${quoted}\)|(${quoted})|counter(s?)\([^\s,()]+(?:, (${quoted}))?(?:, ([\w-]+))?\)`,
  "g",
);
/** What is read out instead. */
const spokenText = new RegExp(` / (?:${quoted} ?)+$`);

const unquoted = (text = "") => text.slice(1, -1).replace(/\\(.)/g, "$1");

/** For "1.2" also those of the items round it. */
function numbersOf(item: Element, nested: boolean): number[] {
  const list = item.parentElement!;
  const outer = nested && list.closest("ol > li");
  return [...(outer ? numbersOf(outer, nested) : []), numberOf(item, list)];
}

/** What the page itself draws, mostly a number. Its own counters aren't told, but stand for those of the list. */
function drawnBefore(item: Element): string {
  const { content, display } = getComputedStyle(item, "::before");
  if (display === "none" || item.closest("pre,code")) return "";
  const parts = content.replace(spokenText, "").matchAll(drawnParts);
  const text = Array.from(parts, ([part, words, nested, between, style]) => {
    if (!part.startsWith("counter")) return unquoted(words);
    const numbers = numbersOf(item, nested === "s");
    return numbers.map((number) => written(number, style)).join(unquoted(between));
  })
    .join("")
    // Icons, and what has no width.
    .replace(/\p{C}/gu, "")
    .trim();
  return text && text + (/^[\p{L}\p{N}]+$/u.test(text) ? ". " : " ");
}

/** The number or the bullet that a list shows. */
export function markerOf(item: Element, { display, listStyleType }: CSSStyleDeclaration): string {
  if (!item.matches("li")) return "";
  const hidden = listStyleType === "none" || /^(none|"")$/.test(getComputedStyle(item, "::marker").content);
  if (hidden || !display.includes("list-item")) return display.startsWith("inline") ? "" : drawnBefore(item);
  const list = item.closest("ol,ul");
  return list?.matches("ol") ? `${written(numberOf(item, list), listStyleType)}. ` : "• ";
}
