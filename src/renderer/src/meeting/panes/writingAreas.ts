import type { BoardCard } from "../../../../shared/boards.ts";
import type { Size } from "../../../../shared/size.ts";
import type { BoardDocument, BoardPage } from "../../document/document.ts";
import type { SlotRect } from "../../writingBoards/layout.ts";
import { livePage, type StrokesChange } from "../paper.ts";
import { type BoardShape, letterboxOf, meetingWritingRect, overlap, sameRect } from "./glassPanes.ts";
import { landsOnOthers, nearlyOne, remapInk, scaleInk, shiftInk, type WritingMove } from "./moveInk.ts";

export type PlacedBoard = BoardShape & Pick<BoardCard, "path">;

interface WritingAreasHost {
  doc: BoardDocument;
  size(): Size;
  /** The ready ones. */
  boards(): readonly PlacedBoard[];
  changeStrokes(page: BoardPage, change: StrokesChange): void;
}

/**
 * Keeps the ink of every page where its board writes. A page that shows the signature band is laid out for the
 * part of the canvas above the rule, and carries that size through files; any other for the whole canvas.
 * The operations answer whether the place of a page's ink has changed.
 */
interface WritingAreas {
  /** The size on which the boards are laid out for this page. */
  mapSize(page: BoardPage): Size;
  scaleWithCanvas(): boolean;
  syncProjection(page: BoardPage, ruleTop: number | undefined): boolean;
  /** After the roster changed: the live page's ink goes with its board. */
  followProjection(): boolean;
}

/** Sizes nearer than this in dip are the same. */
const slack = 0.5;
const wholeCanvas: BoardShape = { position: 5, widthMm: 0, heightMm: 0 };

function shortArea({
  projectionWidth: width = 0,
  projectionHeight: height = 0,
}: BoardPage): Size | undefined {
  return width >= 1 && height >= 1 ? { width, height } : undefined;
}

function moveBetween(
  old: WritingMove["old"] | undefined,
  next: WritingMove["next"] | undefined,
): WritingMove[] {
  return old && next && Math.min(old.w, old.h, next.w, next.h) >= 1 ? [{ old, next }] : [];
}

/** Where the board writes, if no other one writes there too. */
function ownRect(boards: readonly PlacedBoard[], path: string, size: Size): SlotRect | undefined {
  const rectOf = (board: PlacedBoard) => meetingWritingRect(boards, board, size);
  const board = boards.find((each) => each.path === path);
  const own = board && rectOf(board);
  const shared = boards.some((other) => {
    const rect = other !== board && rectOf(other);
    return own && rect && overlap(own, rect);
  });
  return shared ? undefined : own;
}

/**
 * A board that stays in its slot may move too: a new neighbour opens a seam. Where boards share a place nobody knows
 * whose ink is whose, and it stays.
 */
function writingMoves(
  before: readonly PlacedBoard[],
  after: readonly PlacedBoard[],
  size: Size,
): WritingMove[] {
  return before
    .flatMap(({ path }) => moveBetween(ownRect(before, path, size), ownRect(after, path, size)))
    .filter(({ old, next }) => !sameRect(old, next, slack));
}

/** Lays the pages that take the whole canvas out for another one; false when that is the same. */
export function scalePages(
  pages: readonly BoardPage[],
  old: Size,
  next: Size,
  changeStrokes: WritingAreasHost["changeStrokes"],
): boolean {
  const box = ({ width, height }: Size) => ({ x: 0, y: 0, w: width, h: height });
  const [move] = moveBetween(box(old), box(next));
  if (!move || (nearlyOne(next.width / old.width) && nearlyOne(next.height / old.height))) return false;
  const change = scaleInk(move);
  for (const page of pages) if (!shortArea(page)) changeStrokes(page, change);
  return true;
}

export function createWritingAreas({ doc, size, boards, changeStrokes }: WritingAreasHost): WritingAreas {
  let lastSize: Size | undefined;
  let slotBoards: PlacedBoard[] = [];

  const measured = () => Math.min(size().width, size().height) >= 1;
  const mapSize = (page: BoardPage) => shortArea(page) ?? size();

  return {
    mapSize,

    scaleWithCanvas() {
      if (!measured()) return false;
      const [old, next] = [lastSize ?? size(), size()];
      lastSize = next;
      return scalePages(doc.pages, old, next, changeStrokes);
    },

    syncProjection(page, ruleTop = 0) {
      if (!measured()) return false;
      const short = ruleTop > 1 && ruleTop < size().height - slack;
      const [from, to] = [mapSize(page), short ? { width: size().width, height: ruleTop } : size()];
      const differs = Math.abs(from.width - to.width) > slack || Math.abs(from.height - to.height) > slack;
      if (differs) {
        const shapes = boards().length > 0 ? boards() : [wholeCanvas];
        const moves = shapes.flatMap((board) =>
          moveBetween(letterboxOf(board, from), letterboxOf(board, to)),
        );
        if (moves.length === 0) return false;
        changeStrokes(page, remapInk(moves));
      }
      if (!short) {
        delete page.projectionWidth;
        delete page.projectionHeight;
      } else if (differs) {
        page.projectionWidth = to.width;
        page.projectionHeight = to.height;
      }
      return differs;
    },

    followProjection() {
      if (!measured()) return false;
      // Copies, since the roster's cards may be changed in place.
      const placed = boards().flatMap((board) => (board.path ? { ...board } : []));
      const page = livePage(doc);
      const moves = writingMoves(slotBoards, placed, mapSize(page));
      slotBoards = placed;
      if (moves.length === 0 || landsOnOthers(moves, page.strokes)) return false;
      changeStrokes(page, shiftInk(moves));
      return true;
    },
  };
}
