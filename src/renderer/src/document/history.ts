import type { BoardDocument, BoardPage } from "./document.ts";
import { copyPage, samePage, sameValue } from "./pages.ts";

/** Undo and redo over the pages of one document. The sub-board keeps an undo of its own. */
export interface BoardHistory {
  /**
   * Called immediately before a change that one undo step takes back. All changes of one gesture, such as an
   * eraser's, share a step until somebody takes that back or writes meanwhile: an undo of the gesture's end leaves
   * that writing alone.
   */
  remember(document: BoardDocument, gesture?: object): void;
  /** Called after a change was taken back: a step that would change nothing goes. */
  forget(document: BoardDocument): void;
  /** Takes the document as the undo is to leave it, so that one step covers work that ran through several turns. */
  keep(snapshot: BoardDocument): void;
  /**
   * For such work: until the returned function is called nothing is undone or redone, and `without` answers the
   * document without that work, for the steps that others take meanwhile.
   */
  pause(without: () => BoardDocument): () => void;
  /** The document without such work, which is all that may be stored of it. */
  settled(document: BoardDocument): BoardDocument;
  undo(document: BoardDocument): boolean;
  redo(document: BoardDocument): boolean;
  clear(): void;
}

interface Snapshot {
  readonly pageIndex: number;
  readonly pages: readonly BoardPage[];
}

/** A list told by what it shares with another at the start and at the end, and its own records between. */
interface ListChange<T> {
  start: number;
  end: number;
  own: T[];
}

interface PageChange {
  /** The page without its lists. */
  fields: Omit<BoardPage, "strokes" | "images" | "texts">;
  strokes: ListChange<BoardPage["strokes"][number]>;
  images: ListChange<BoardPage["images"][number]>;
  texts: ListChange<BoardPage["texts"][number]>;
}

interface SnapshotChange {
  pageIndex: number;
  /** By page; none where the page is the same. */
  pages: (PageChange | undefined)[];
}

function listChange<T>(list: readonly T[], other: readonly T[]): ListChange<T> {
  const most = Math.min(list.length, other.length);
  let start = 0;
  while (start < most && list[start] === other[start]) start++;
  let end = 0;
  while (end < most - start && list[list.length - 1 - end] === other[other.length - 1 - end]) end++;
  return { start, end, own: list.slice(start, list.length - end) };
}

function changedList<T>({ start, end, own }: ListChange<T>, other: readonly T[]): T[] {
  return [...other.slice(0, start), ...own, ...other.slice(other.length - end)];
}

function pageChange(
  { strokes, images, texts, ...fields }: BoardPage,
  other: BoardPage | undefined,
): PageChange {
  return {
    fields,
    strokes: listChange(strokes, other?.strokes ?? []),
    images: listChange(images, other?.images ?? []),
    texts: listChange(texts, other?.texts ?? []),
  };
}

function changedPage(change: PageChange, other: BoardPage | undefined): BoardPage {
  return {
    ...change.fields,
    strokes: changedList(change.strokes, other?.strokes ?? []),
    images: changedList(change.images, other?.images ?? []),
    texts: changedList(change.texts, other?.texts ?? []),
  };
}

/** Others may take a step while a new text is being typed; undoing it must not bring back an empty one. */
function withoutFreshTexts(page: BoardPage): BoardPage {
  if (!page.texts.some(({ fresh }) => fresh)) return page;
  return { ...page, texts: page.texts.filter(({ fresh }) => !fresh) };
}

/**
 * A stack of snapshots without limit. The newest is held whole, each older one as its difference from the next
 * newer, so that a step costs what it changed and not what the board holds.
 */
function createSnapshotStack(written: (page: BoardPage) => BoardPage) {
  let newest: Snapshot | undefined;
  let older: SnapshotChange[] = [];

  function push({ pageIndex, pages }: Snapshot): void {
    const below = newest;
    const next = pages
      .map(written)
      .map(withoutFreshTexts)
      .map((page, index) => {
        const known = below?.pages[index];
        return known && samePage(page, known) ? known : copyPage(page);
      });
    if (below) {
      older.push({
        pageIndex: below.pageIndex,
        pages: below.pages.map((page, index) =>
          page === next[index] ? undefined : pageChange(page, next[index]),
        ),
      });
    }
    newest = { pageIndex, pages: next };
  }

  function pop(): Snapshot | undefined {
    const popped = newest;
    const change = older.pop();
    newest = popped &&
      change && {
        pageIndex: change.pageIndex,
        pages: change.pages.map((page, index) =>
          page ? changedPage(page, popped.pages[index]) : popped.pages[index]!,
        ),
      };
    return popped;
  }

  /** Drops the newest if the present is the same, and answers whether it was. */
  function dropSame(present: Snapshot): boolean {
    push(present);
    const { pages } = pop()!;
    const same = newest !== undefined && sameValue(pages, newest.pages);
    if (same) pop();
    return same;
  }

  function clear(): void {
    newest = undefined;
    older = [];
  }

  return { push, pop, dropSame, clear };
}

/** A page may stand in the document otherwise than it was `written`, which is how the steps hold it. */
export function createHistory(written = (page: BoardPage): BoardPage => page): BoardHistory {
  const past = createSnapshotStack(written);
  const undone = createSnapshotStack(written);
  /** The gestures that have their step. */
  let remembered = new WeakSet<object>();
  let paused: (() => BoardDocument) | undefined;

  const settled = (document: BoardDocument) => paused?.() ?? document;

  function remember(document: BoardDocument, gesture?: object): void {
    if (gesture && remembered.has(gesture)) return;
    if (gesture) remembered.add(gesture);
    else remembered = new WeakSet();
    past.push(settled(document));
    undone.clear();
  }

  /** Moves the document to the newest state of one stack and leaves its present state on the other. */
  function travel(document: BoardDocument, from: typeof past, to: typeof past): boolean {
    const snapshot = paused ? undefined : from.pop();
    if (!snapshot) return false;
    to.push(document);
    remembered = new WeakSet();
    document.pageIndex = snapshot.pageIndex;
    document.pages = snapshot.pages.map(copyPage);
    return true;
  }

  return {
    remember,
    forget(document) {
      if (past.dropSame(settled(document))) remembered = new WeakSet();
    },
    keep: (snapshot) => remember(snapshot),
    pause(without) {
      paused = without;
      return () => {
        paused = undefined;
      };
    },
    settled,
    undo: (document) => travel(document, past, undone),
    redo: (document) => travel(document, undone, past),
    clear() {
      past.clear();
      undone.clear();
      remembered = new WeakSet();
    },
  };
}
