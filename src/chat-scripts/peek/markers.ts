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
  String.raw`url\(${quoted}\)|(${quoted})|counter(s?)\(([^\s,()]+)(?:, (${quoted}))?(?:, ([\w-]+))?\)`,
  "g",
);
/** What is read out instead. */
const spokenText = new RegExp(` / (?:${quoted} ?)+$`);

const unquoted = (text = "") => text.slice(1, -1).replace(/\\(.)/g, "$1");

/** Whether a counter begins anew with a list. Others run on over several, or count something else. */
const countsItemsOf = (list: Element, name: string) =>
  name === "list-item" || ` ${getComputedStyle(list).counterReset} `.includes(` ${name} 0 `);

/** For "1.2" also those of the items round it; none where one of them isn't its list's own. */
function numbersOf(item: Element, name: string, nested: boolean): number[] | undefined {
  const list = item.parentElement!;
  const outer = nested && list.closest("li");
  const before = outer ? numbersOf(outer, name, nested) : [];
  return before && countsItemsOf(list, name) ? [...before, numberOf(item, list)] : undefined;
}

/** What the page itself draws, if that is plain text or the list's own number. */
function drawnBefore(item: Element): string {
  const { content, display, fontFamily } = getComputedStyle(item, "::before");
  if (display === "none" || item.closest("pre,code")) return "";
  const parts = [...content.replace(spokenText, "").matchAll(drawnParts)];
  const counters = parts.filter(([part]) => part.startsWith("counter"));
  const texts = parts.map(([, words, nested, name, between, style]) => {
    if (!name) return unquoted(words);
    const numbers = numbersOf(item, name, nested === "s");
    return numbers?.map((number) => written(number, style)).join(unquoted(between));
  });
  if (counters.length > 1 || texts.includes(undefined)) return "";
  const text = texts
    .join("")
    // Icons, and what has no width.
    .replace(/\p{C}/gu, "")
    .trim();
  // Fonts of icons draw them for their names.
  if (/^[a-z]\w+$/i.test(text) && fontFamily !== getComputedStyle(item).fontFamily) return "";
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
