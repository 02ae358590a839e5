import { sameColor } from "../../document/color.ts";
import type { BoardPage, PageImage, PageText, PlacedItem, Stroke } from "../../document/document.ts";
import { clonePageImage } from "../../document/images.ts";
import { cloneStroke, replaceRecords, zAbove } from "../../document/pages.ts";
import { clonePageText } from "../../document/texts.ts";

/** How far a copy lies from its model, to the right and down, in dip. */
const copyOffset = 20;

interface Records {
  strokes: Stroke;
  texts: PageText;
  images: PageImage;
}

type Kind = keyof Records;
type Lists<K extends Kind> = { [Each in K]: Records[Each][] };

/** What is selected on a page, named like the page's list that holds it. There is never more than one kind. */
export type Selected<K extends Kind = Kind> = {
  [Each in K]: { readonly kind: Each; readonly items: readonly Records[Each][] };
}[K];

export const nothing: Selected = { kind: "strokes", items: [] };

/** The selection as the page has it now: texts and pictures go on by their id, strokes only as they were. */
export function stillOn(page: BoardPage, selected: Selected): Selected {
  switch (selected.kind) {
    case "strokes": {
      const present = new Set(page.strokes);
      return { kind: "strokes", items: selected.items.filter((stroke) => present.has(stroke)) };
    }
    case "texts":
      return { kind: "texts", items: sameIds(page.texts, selected.items) };
    case "images":
      return { kind: "images", items: sameIds(page.images, selected.items) };
  }
}

function sameIds<Item extends PlacedItem>(list: readonly Item[], wanted: readonly Item[]): Item[] {
  return wanted.flatMap(({ id }) => list.find((item) => item.id === id) ?? []);
}

/* What follows changes the page's lists, after `history.remember`. */

/** Puts the new records in the place of the old ones, one for one. */
export function replaceItems<K extends Kind>(page: Lists<K>, old: Selected<K>, next: Selected<K>): void {
  replaceRecords(page[old.kind], new Map(old.items.map((item, index) => [item, next.items[index]!])));
}

export function removeItems<K extends Kind>(page: Lists<K>, { kind, items }: Selected<K>): void {
  const gone = new Set(items);
  page[kind] = page[kind].filter((item) => !gone.has(item));
}

/** Adds a copy of everything selected on top of its kind and answers the copies. */
export function addCopies(page: BoardPage, selected: Selected): Selected {
  switch (selected.kind) {
    case "strokes": {
      const items = copyStrokes(page.strokes, selected.items);
      page.strokes.push(...items);
      return { kind: "strokes", items };
    }
    case "texts": {
      const items = stack(page.texts, selected.items).map((item) =>
        clonePageText(item, copyOffset, copyOffset),
      );
      page.texts.push(...items);
      return { kind: "texts", items };
    }
    case "images": {
      const items = stack(page.images, selected.items).map((item) =>
        clonePageImage(item, copyOffset, copyOffset),
      );
      page.images.push(...items);
      return { kind: "images", items };
    }
  }
}

/** The items anew, each one above the last and all above the list. */
function stack<Item extends PlacedItem>(list: readonly Item[], items: readonly Item[]): Item[] {
  const first = zAbove(list);
  return items.map((item, index) => ({ ...item, zIndex: first + index }));
}

/** A shape copied as a whole is a shape of its own; parts of one are plain strokes. */
function copyStrokes(list: readonly Stroke[], strokes: readonly Stroke[]): Stroke[] {
  const copied = new Set(strokes);
  const groups = new Map<string, string | undefined>();
  for (const { shapeGroupId } of strokes) if (shapeGroupId) groups.set(shapeGroupId, crypto.randomUUID());
  for (const stroke of list) {
    if (stroke.shapeGroupId && !copied.has(stroke)) groups.delete(stroke.shapeGroupId);
  }
  return strokes.map((stroke) => {
    const { shapeGroupId, ...copy } = cloneStroke(stroke, copyOffset, copyOffset);
    const group = shapeGroupId && groups.get(shapeGroupId);
    return group ? { ...copy, shapeGroupId: group } : copy;
  });
}

/** Whether the strokes are the page's topmost already. */
export function areInFront(page: BoardPage, { kind, items }: Selected): boolean {
  if (kind !== "strokes") return false;
  const start = page.strokes.length - items.length;
  return items.every((stroke, index) => page.strokes[start + index] === stroke);
}

/** Lifts what is selected above everything else of its kind; texts and pictures also above the ink. */
export function bringToFront(page: BoardPage, selected: Selected): Selected {
  if (selected.kind === "strokes") {
    removeItems(page, selected);
    page.strokes.push(...selected.items);
    return selected;
  }
  const raise = <Item extends PlacedItem>(list: readonly Item[], items: readonly Item[]): Item[] =>
    stack(
      list.filter(({ aboveInk }) => aboveInk),
      items,
    ).map((item) => ({ ...item, aboveInk: true }));
  const front: Selected =
    selected.kind === "texts"
      ? { kind: "texts", items: raise(page.texts, selected.items) }
      : { kind: "images", items: raise(page.images, selected.items) };
  replaceItems(page, selected, front);
  return front;
}

/** The color of what is selected, told by the first one; pictures have none. */
export function colorOf(selected: Selected): string | undefined {
  return selected.kind === "images" ? undefined : selected.items[0]?.color;
}

/** The selection in another color; undefined where all of it has that color already. */
export function recolored(selected: Selected, color: string): Selected | undefined {
  if (selected.kind === "images" || selected.items.every((item) => sameColor(item.color, color)))
    return undefined;
  return selected.kind === "texts"
    ? { kind: "texts", items: selected.items.map((item) => ({ ...item, color })) }
    : { kind: "strokes", items: selected.items.map((item) => ({ ...item, color })) };
}
