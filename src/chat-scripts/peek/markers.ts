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

function numberOf(item: Element, list: HTMLOListElement): number {
  const items = itemsOf(list);
  let number = list.reversed && !list.hasAttribute("start") ? items.length : list.start;
  for (const one of items) {
    if (one.hasAttribute("value")) number = one.value;
    if (one === item) break;
    number += list.reversed ? -1 : 1;
  }
  return number;
}

/** From "item 1 other 0", as styles list what happens to counters. */
function changeOf(name: string, changes: string): number | undefined {
  const words = changes.split(" ");
  const at = words.indexOf(name);
  return at < 0 ? undefined : Number(words[at + 1]);
}

/** Where a counter of the page's own stands at an item. Nothing tells it, but it is the same for all items of a list. */
function countAt(item: Element, name: string): number | undefined {
  const list = item.parentElement!;
  if (name === "list-item" && list.matches("ol")) return numberOf(item, list as HTMLOListElement);
  const step =
    changeOf(name, getComputedStyle(item).counterIncrement) ??
    changeOf(name, getComputedStyle(item, "::before").counterIncrement);
  const from = changeOf(name, getComputedStyle(list).counterReset) ?? 0;
  return step && from + step * (itemsOf(list).indexOf(item as HTMLLIElement) + 1);
}

const quoted = String.raw`"(?:[^"\\]|\\.)*"`;
const drawnParts = new RegExp(
  String.raw`url\(${quoted}\)|(${quoted})|counter(s?)\(([^\s,()]+)(?:, (${quoted}))?(?:, ([\w-]+))?\)`,
  "g",
);
/** What is read out instead. */
const spokenText = new RegExp(` / (?:${quoted} ?)+$`);

const unquoted = (text = "") => text.slice(1, -1).replace(/\\(.)/g, "$1");

/** What the page itself draws before an item, mostly a number. */
function drawnBefore(item: Element): string {
  const { content, display } = getComputedStyle(item, "::before");
  if (display === "none" || item.closest("pre,code")) return "";
  const parts = content.replace(spokenText, "").matchAll(drawnParts);
  const text = Array.from(parts, ([, words, nested, name, between, style]) => {
    if (name === undefined) return unquoted(words);
    const numbers: string[] = [];
    for (let one: Element | null | undefined = item; one; one = one.parentElement?.closest("li")) {
      const number = countAt(one, name);
      if (number !== undefined) numbers.unshift(written(number, style));
      if (!nested) break;
    }
    return numbers.join(unquoted(between));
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
  const list = item.closest<HTMLOListElement>("ol,ul");
  return list?.matches("ol") ? `${written(numberOf(item, list), listStyleType)}. ` : "• ";
}
