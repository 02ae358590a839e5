import type { BoardDocument, BoardPage, PlacedItem, Point, Stroke, SubBoard } from "./document.ts";

export const maxPages = 100;

/** Two consecutive points of a stroke or an eraser's path lie at least this far apart. */
const minPointDistance = 1e-4;

export function createPage(): BoardPage {
  return { background: "#ffffff", grid: "none", width: 0, height: 0, strokes: [], images: [], texts: [] };
}

export function createDocument(): BoardDocument {
  return { pageIndex: 0, pages: [createPage()] };
}

export function createSubBoard(): SubBoard {
  return { pageIndex: 0, width: 0, height: 0, pages: [[]] };
}

export function currentPage(document: BoardDocument): BoardPage {
  return document.pages[document.pageIndex]!;
}

export const isBlank = ({ strokes, images, texts }: BoardPage): boolean =>
  strokes.length + images.length + texts.length === 0;

export function replaceDocument(document: BoardDocument, other: BoardDocument): void {
  document.pageIndex = other.pageIndex;
  document.pages = other.pages;
  if (other.subBoard) document.subBoard = other.subBoard;
  else delete document.subBoard;
}

/** Pages and lists of its own; the records in them are values and shared. */
export function copyPage(page: BoardPage): BoardPage {
  return { ...page, strokes: [...page.strokes], images: [...page.images], texts: [...page.texts] };
}

/** Lists are the same when they hold the same values. */
export function sameValue(one: unknown, other: unknown): boolean {
  if (!Array.isArray(one) || !Array.isArray(other)) return one === other;
  return one.length === other.length && one.every((record, index) => record === other[index]);
}

/** Whether both hold the same records: true of a copy until either page changes. */
export function samePage(one: BoardPage, other: BoardPage): boolean {
  const fields = Object.keys({ ...one, ...other }) as (keyof BoardPage)[];
  return fields.every((field) => sameValue(one[field], other[field]));
}

export function copySubBoard(subBoard: SubBoard): SubBoard {
  return { ...subBoard, pages: subBoard.pages.map((strokes) => [...strokes]) };
}

/** Nothing that later happens to the document reaches the copy. */
export function copyDocument(document: BoardDocument): BoardDocument {
  const copy: BoardDocument = { pageIndex: document.pageIndex, pages: document.pages.map(copyPage) };
  if (document.subBoard) copy.subBoard = copySubBoard(document.subBoard);
  return copy;
}

export function turnPrev(document: BoardDocument): boolean {
  if (document.pageIndex <= 0) return false;
  document.pageIndex--;
  return true;
}

export function turnNext(document: BoardDocument): boolean {
  if (document.pageIndex >= document.pages.length - 1) return false;
  document.pageIndex++;
  return true;
}

export function addPage(document: BoardDocument): boolean {
  if (document.pages.length >= maxPages) return false;
  document.pages.push(createPage());
  document.pageIndex = document.pages.length - 1;
  return true;
}

export function deletePage(document: BoardDocument, index: number): boolean {
  if (document.pages.length <= 1 || !(index in document.pages)) return false;
  document.pages.splice(index, 1);
  if (document.pageIndex > index) document.pageIndex--;
  document.pageIndex = Math.min(document.pageIndex, document.pages.length - 1);
  return true;
}

/** Puts the new record in the place of each old one that the list holds. */
export function replaceRecords<T>(list: T[], changed: ReadonlyMap<T, T>): void {
  for (const [index, record] of list.entries()) {
    const next = changed.get(record);
    if (next !== undefined) list[index] = next;
  }
}

export function appendPoint<P extends Point>(points: P[], point: P): void {
  const last = points.at(-1);
  if (last && (last.x - point.x) ** 2 + (last.y - point.y) ** 2 < minPointDistance ** 2) return;
  points.push(point);
}

/** The stroke anew, moved by an offset. */
export function cloneStroke(stroke: Stroke, dx = 0, dy = 0): Stroke {
  return {
    ...stroke,
    points: stroke.points.map((point) => ({ ...point, x: point.x + dx, y: point.y + dy })),
  };
}

/** How far a stroke moves sideways when the halves left and right of the middle change places. */
function layout2HalfShift(points: readonly Point[], middle: number): number {
  let left = Number.POSITIVE_INFINITY;
  let right = Number.NEGATIVE_INFINITY;
  for (const { x } of points) {
    left = Math.min(left, x);
    right = Math.max(right, x);
  }
  if (right <= middle + 1) return middle;
  if (left >= middle - 1) return -middle;
  return 0;
}

export function swapLayout2StrokeHalves(document: BoardDocument, canvasWidth: number): boolean {
  if (!(canvasWidth >= 1)) return false;
  for (const page of document.pages) {
    const middle = (page.width || canvasWidth) / 2;
    page.strokes = page.strokes.map((stroke) => {
      if (stroke.signClientId || stroke.points.length === 0) return stroke;
      const shift = layout2HalfShift(stroke.points, middle);
      return shift === 0 ? stroke : cloneStroke(stroke, shift);
    });
  }
  return true;
}

/** The place in the stack above all of these. */
export const zAbove = (items: readonly PlacedItem[]): number =>
  items.reduce((highest, { zIndex }) => Math.max(highest, zIndex), 0) + 1;
