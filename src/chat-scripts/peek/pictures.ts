/*
 * Finds the addresses of the pictures in a reply, and the range between its marks. markRange
 * searches the joined text and turns the offsets back into places in the page; collectImgs takes
 * such a range, or null for all of the root, and drops decoration and small pictures.
 */
import { markedSpans } from "../../shared/replyMarks.ts";
import { smallestPicture } from "../elements.ts";
import { markup } from "./markup.ts";
import { classText, search, withShadows } from "./tree.ts";

/** What lies between an element's last pair of reply marks that isn't empty. */
export function markRange(element: Element): Range | null {
  const walker = element.ownerDocument.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  const pieces: { node: Node; start: number; end: number }[] = [];
  let text = "";
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const start = text.length;
    text += node.nodeValue;
    // The end is exclusive: "ab" and "cd" get 0 to 2 and 2 to 4, so offset 3 is place 1 in the
    // second node.
    pieces.push({ node, start, end: text.length });
  }
  const span = [...markedSpans(text)].find(({ from, to }) => text.slice(from, to).trim());
  if (!span) return null;
  // The marks' own nodes, so that a picture between a mark and the first or last word is inside.
  const first = pieces.find(({ end }) => end >= span.from)!;
  // For the same two texts, a span that ends at 2 ends at place 0 of "cd", not behind "ab", and
  // takes in what stands between them.
  const final = pieces.find(({ end }) => end > span.to)!;
  const range = element.ownerDocument.createRange();
  range.setStart(first.node, span.from - first.start);
  range.setEnd(final.node, span.to - final.start);
  return range;
}

type Picture = HTMLElement & Partial<HTMLImageElement>;

function addressOf(picture: Picture): string {
  const { currentSrc, src, srcset, dataset, style } = picture;
  const background = () =>
    /url\(["']?(.*?)["']?\)/.exec(style.backgroundImage || getComputedStyle(picture).backgroundImage)?.[1];
  const other = picture.matches("img") ? dataset.src || dataset.original : srcset || background();
  // Of "a.png 1x, b.png 2x" only "a.png" is left.
  const address = (currentSrc || src || other || "").trim();
  // A source set lists addresses with their sizes.
  return address.includes(" ") ? address.split(" ", 1)[0]!.replace(/,$/, "") : address;
}

function isContent(picture: Picture): boolean {
  if (markup.decorationClass.test(classText(picture)) || picture.closest(markup.furniture)) return false;
  const { width, height } = picture.getBoundingClientRect();
  // A side that is 0 or missing isn't known yet and rules nothing out; one of 50 does, however
  // long the other is.
  const sides = [picture.naturalWidth, picture.naturalHeight, width, height];
  return !sides.some((side) => side && side < smallestPicture);
}

export function collectImgs(root: Element, range: Range | null): string[] {
  const roots = withShadows(root);
  const addresses = [...search(roots, "img"), ...search(roots, markup.otherPicture)]
    .filter((picture) => (!range || range.intersectsNode(picture)) && isContent(picture))
    .map(addressOf)
    .filter((address) => address && !address.startsWith("data:image/svg"));
  // Images come before all other pictures, whatever their order on the page, and a repeated
  // address keeps its first place.
  return [...new Set(addresses)];
}
