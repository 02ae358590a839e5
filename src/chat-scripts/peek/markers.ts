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

/** From "item 1 other 0", as styles list what happens to counters. */
function changeOf(name: string, changes: string): number | undefined {
  const words = changes.split(" ");
  const at = words.indexOf(name);
  return at < 0 ? undefined : Number(words[at + 1]);
}

/** Notes where a counter of the page's own stands at the items of a list, which no page tells. */
function countItems(list: Element, name: string, counts: Map<Element, number>): void {
  let count = changeOf(name, getComputedStyle(list).counterReset) ?? 0;
  for (const item of itemsOf(list)) {
    for (const style of [getComputedStyle(item), getComputedStyle(item, "::before")]) {
      if (style.display === "none" || style.content === "none") continue;
      count = changeOf(name, style.counterReset) ?? count;
      count += changeOf(name, style.counterIncrement) ?? 0;
      count = changeOf(name, style.counterSet) ?? count;
    }
    counts.set(item, count);
  }
}

const quoted = String.raw`"(?:[^"\\]|\\.)*"`;
const drawnParts = new RegExp(
  String.raw`url\(${quoted}\)|(${quoted})|counter(s?)\(([^\s,()]+)(?:, (${quoted}))?(?:, ([\w-]+))?\)`,
  "g",
);
/** What is read out instead. */
const spokenText = new RegExp(` / (?:${quoted} ?)+$`);

const unquoted = (text = "") => text.slice(1, -1).replace(/\\(.)/g, "$1");

/** Gives the number or the bullet that a list shows before an item. It serves one look at the page. */
export function createMarkers(): (item: Element, style: CSSStyleDeclaration) => string {
  const counted = new Map<string, Map<Element, number>>();

  function countAt(item: Element, name: string): number {
    const list = item.parentElement!;
    if (name === "list-item") return numberOf(item, list);
    const counts = counted.get(name) ?? new Map<Element, number>();
    counted.set(name, counts);
    if (!counts.has(item)) countItems(list, name, counts);
    return counts.get(item)!;
  }

  /** For "1.2" also those of the items round it. */
  function countsAt(item: Element, name: string): number[] {
    const outer = item.parentElement!.closest("li");
    return [...(outer ? countsAt(outer, name) : []), countAt(item, name)].filter(Boolean);
  }

  /** What the page itself draws, mostly a number. */
  function drawnBefore(item: Element): string {
    const { content, display } = getComputedStyle(item, "::before");
    if (display === "none" || item.closest("pre,code")) return "";
    const parts = content.replace(spokenText, "").matchAll(drawnParts);
    const text = Array.from(parts, ([, words, nested, name, between, style]) => {
      if (name === undefined) return unquoted(words);
      const counts = nested ? countsAt(item, name) : [countAt(item, name)];
      return counts.map((count) => written(count, style)).join(unquoted(between));
    })
      .join("")
      // Icons, and what has no width.
      .replace(/\p{C}/gu, "")
      .trim();
    return text && text + (/^[\p{L}\p{N}]+$/u.test(text) ? ". " : " ");
  }

  return (item, { display, listStyleType }) => {
    if (!item.matches("li")) return "";
    const hidden = listStyleType === "none" || /^(none|"")$/.test(getComputedStyle(item, "::marker").content);
    if (hidden || !display.includes("list-item"))
      return display.startsWith("inline") ? "" : drawnBefore(item);
    const list = item.closest("ol,ul");
    return list?.matches("ol") ? `${written(numberOf(item, list), listStyleType)}. ` : "• ";
  };
}
