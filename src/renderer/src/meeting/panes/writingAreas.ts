import type { Size } from "../../../../shared/size.ts";
import type { BoardDocument, BoardPage, Stroke } from "../../document/document.ts";
import { isSignature, livePage, type StrokesChange } from "../paper.ts";
import { type BoardPlace, createKnownBoards } from "./knownBoards.ts";
import { isMove, moveInk } from "./moveInk.ts";
import { firstMap, fitPanes, holds, type InkMove, layPlots, noPlots, type PlotMap } from "./plots.ts";

interface WritingAreasHost {
  doc: BoardDocument;
  size(): Size;
  /** The ready ones. */
  boards(): readonly BoardPlace[];
  /** The page's strokes, and those that Undo can bring back. */
  inkOf(page: BoardPage): readonly Stroke[];
  /** The page's ink is about to move, and what is being written has to be part of it. */
  finishInk(page: BoardPage): void;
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

function shortArea({
  projectionWidth: width = 0,
  projectionHeight: height = 0,
}: BoardPage): Size | undefined {
  return width >= 1 && height >= 1 ? { width, height } : undefined;
}

function canvasMove(old: Size, next: Size): InkMove {
  const box = ({ width, height }: Size) => ({ x: 0, y: 0, w: width, h: height });
  return { old: box(old), next: box(next) };
}

export function createWritingAreas(host: WritingAreasHost): WritingAreas {
  const { doc, size } = host;
  /** A history page keeps that of its time. */
  const maps = new WeakMap<BoardPage, PlotMap>();
  /** What lay on a page when it was laid out last. */
  const settled = new WeakSet<Stroke>();
  /** What was written beside all panes belongs to none that later lies there. */
  const strays = new WeakSet<Stroke>();
  let lastSize: Size | undefined;

  const measured = () => Math.min(size().width, size().height) >= 1;
  const mapSize = (page: BoardPage) => shortArea(page) ?? size();

  const identify = createKnownBoards();
  /** Those that have said where they write. Copies, since the roster's cards may be changed in place. */
  const placed = () => identify(host.boards().filter(({ path, answered }) => path && answered));

  /** All of the page's ink that belongs to boards. */
  const inkOf = (page: BoardPage) =>
    host.inkOf(page).filter((stroke) => !isSignature(stroke) && !strays.has(stroke));

  function mapOf(page: BoardPage): PlotMap {
    const noted = maps.get(page);
    if (noted) return noted;
    const [known, at] = [placed(), mapSize(page)];
    // As long as no board has said so, its ink lies where it writes meanwhile.
    const boards = known.length > 0 ? known : host.boards().map((board, id) => ({ ...board, id }));
    // The last session may have had other boards. What they wrote goes with the canvas then, and is not torn apart.
    const map = page === livePage(doc) || fitPanes(inkOf(page), boards, at) ? firstMap(boards, at) : noPlots;
    if (known.length > 0) maps.set(page, map);
    return map;
  }

  /** Moves the ink of a page to other boards or into another size; false when it lies there already. */
  function lay(page: BoardPage, from: Size, to: Size, boards = mapOf(page).boards): boolean {
    const map = mapOf(page);
    const canvas = canvasMove(from, to);
    function plan() {
      const all = inkOf(page);
      const fresh = all.filter((stroke) => !settled.has(stroke));
      return { ...layPlots(map, { all, fresh }, from, to, boards), fresh };
    }
    let next = plan();
    const moves = [canvas, ...next.moves].some(isMove);
    if (moves) {
      host.finishInk(page);
      next = plan();
    }
    if (next.moves.length > 0) {
      for (const stroke of next.fresh)
        if (!next.moves.some(({ old }) => holds(old, stroke))) strays.add(stroke);
    }
    if (moves) host.changeStrokes(page, moveInk(next.moves, canvas, strays));
    if (maps.has(page) && next.map.plots.length > 0) maps.set(page, next.map);
    for (const stroke of host.inkOf(page)) settled.add(stroke);
    return moves;
  }

  return {
    mapSize,

    scaleWithCanvas() {
      if (!measured()) return false;
      const [old, next] = [lastSize ?? size(), size()];
      lastSize = next;
      if (!isMove(canvasMove(old, next))) return false;
      for (const page of doc.pages) if (!shortArea(page)) lay(page, old, next);
      return true;
    },

    syncProjection(page, ruleTop = 0) {
      if (!measured()) return false;
      // A new page is noted with the boards that write on it.
      mapOf(page);
      const short = ruleTop > 1 && ruleTop < size().height - slack;
      const [from, to] = [mapSize(page), short ? { width: size().width, height: ruleTop } : size()];
      const differs = Math.abs(from.width - to.width) > slack || Math.abs(from.height - to.height) > slack;
      if (differs) lay(page, from, to);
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
      const [page, boards] = [livePage(doc), placed()];
      return measured() && lay(page, mapSize(page), mapSize(page), boards);
    },
  };
}
