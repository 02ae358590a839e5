// The links that a page lists below the words of a reply, like the sites that it has searched.

import { all, normalized } from "../elements.ts";
import { createPlainText } from "./plainText.ts";
import { follows } from "./tree.ts";

/** Names of contents also stand on mere pieces of them. */
const isPiece = (content: Element) =>
  content.closest("p,h1,h2,h3,h4") !== null || content.matches("ul,ol,blockquote,table,pre,code");

function isMostlyLinks(element: Element): boolean {
  const length = (text: string) => normalized(text).length;
  const linked = all(element, "a").reduce((sum, link) => sum + length(link.textContent), 0);
  return linked > 0 && linked >= length(element.textContent) / 2;
}

/** What stands alone in an element, or that element. */
const unwrapped = (element: Element): Element =>
  element.matches("div") && element.childElementCount === 1 ? unwrapped(element.firstElementChild!) : element;

/** `contents` are what the page names so, in its order. */
export function sourcesBelow(reply: Element, contents: readonly Element[]): Element[] {
  const inside = contents.filter((content) => reply.contains(content));
  if (inside.length === 0 || contents.some((content) => content.contains(reply))) return [];
  const bodies: Element[] = [];
  for (const content of inside) {
    if (!isPiece(content) && !bodies.at(-1)?.contains(content)) bodies.push(content);
  }
  const around = new Set<Element>();
  for (const body of bodies) {
    for (let up = body; up !== reply && !around.has(up); up = up.parentElement!) around.add(up);
  }
  const beside: Element[] = [];
  for (let up = bodies.at(-1); up && up !== reply; up = up.parentElement!) {
    beside.push(...[...up.parentElement!.children].filter((sibling) => !around.has(sibling)));
  }
  const sources = beside.filter((element) => follows(element, inside.at(-1)!) && isMostlyLinks(element));

  // With more words beside them than in them, the bodies are pieces too, like a table's frame: the reply goes on below.
  const own = beside.filter(
    (element) =>
      unwrapped(element).matches("p,ul,ol,blockquote") &&
      !isMostlyLinks(element) &&
      sources.some((source) => follows(source, element)),
  );
  if (own.length === 0) return sources;
  const plain = createPlainText(new Set(all(reply, "table,pre")));
  const length = (elements: Element[]) => elements.reduce((sum, element) => sum + plain(element).length, 0);
  return length(own) > length(bodies) ? [] : sources;
}
