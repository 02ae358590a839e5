import { clamp } from "../../../../shared/clamp.ts";
import type { Size } from "../../../../shared/size.ts";
import type { Stroke } from "../../document/document.ts";
import { pointBounds } from "../../document/rotatedBox.ts";
import type { SlotRect } from "../../writingBoards/layout.ts";
import { meetingWritingRect, overlap } from "./glassPanes.ts";
import type { PlacedBoard } from "./knownBoards.ts";

/**
 * Where the ink of a page lies, whatever becomes of its boards and its size. What was written in one pane is a plot,
 * and goes where its board goes. When that has left it stays, until another board comes there and takes it along. Plots
 * whose boards come to share a pane lie in it side by side, as they did before, until the boards part again or somebody
 * writes across them. Places follow from boards and size alone, so nothing
 * creeps or shrinks however often these change.
 */
export interface PlotMap {
  boards: readonly PlacedBoard[];
  plots: readonly Plot[];
}

export const noPlots: PlotMap = { boards: [], plots: [] };

interface Plot {
  /** The id of the board that it goes with when that is there. */
  owner: number;
  /** The last pane that it had to itself. */
  home: Pane;
}

interface Pane {
  board: PlacedBoard;
  /** Neighbours open seams. */
  among: readonly PlacedBoard[];
  /** Together with the panes that overlap it. */
  wide?: boolean | undefined;
}

interface PageInk {
  /** Also what Undo can bring back. */
  all: readonly Stroke[];
  /** What came since the last change. */
  fresh: readonly Stroke[];
}

export interface InkMove {
  old: SlotRect;
  next: SlotRect;
}

/** A page as it is laid out now, and from where to where its ink goes for that. */
interface Laid {
  map: PlotMap;
  moves: InkMove[];
}

/** In dip, half of what lies between the writing areas of two panes. */
const reach = 8;

function inside(rect: SlotRect, { x, y, w, h }: SlotRect): boolean {
  const [right, bottom] = [rect.x + rect.w + reach, rect.y + rect.h + reach];
  return x >= rect.x - reach && y >= rect.y - reach && x + w <= right && y + h <= bottom;
}

function holdsAll(rect: SlotRect, { points }: Stroke): boolean {
  const box = pointBounds(points);
  return !box || inside(rect, box);
}

/** Whether the middle of the stroke lies there. */
export function holds(rect: SlotRect, { points }: Stroke): boolean {
  const box = pointBounds(points);
  return !!box && inside(rect, { x: box.x + box.w / 2, y: box.y + box.h / 2, w: 0, h: 0 });
}

/** The indices of all that this one overlaps, and of what these overlap. */
function cluster(index: number, rects: readonly SlotRect[]): number[] {
  const found = new Set([index]);
  for (const member of found) {
    for (const [other, rect] of rects.entries()) if (overlap(rects[member]!, rect)) found.add(other);
  }
  return [...found].sort((a, b) => a - b);
}

/** The first of the largest. */
function widest(indices: readonly number[], rects: readonly SlotRect[]): number {
  const area = (index: number) => Math.round(rects[index]!.w * rects[index]!.h);
  return indices.reduce((best, index) => (area(index) > area(best) ? index : best));
}

function around(rects: readonly SlotRect[]): SlotRect {
  const [x, y] = [Math.min(...rects.map((rect) => rect.x)), Math.min(...rects.map((rect) => rect.y))];
  const right = Math.max(...rects.map((rect) => rect.x + rect.w));
  const bottom = Math.max(...rects.map((rect) => rect.y + rect.h));
  return { x, y, w: right - x, h: bottom - y };
}

const panesOf = (boards: readonly PlacedBoard[], size: Size): SlotRect[] =>
  boards.map(
    (board) => meetingWritingRect(boards, board, size) ?? { x: 0, y: 0, w: size.width, h: size.height },
  );

function rectOf({ board, among, wide }: Pane, size: Size): SlotRect {
  const panes = panesOf(among, size);
  const index = among.indexOf(board);
  return wide ? around(cluster(index, panes).map((each) => panes[each]!)) : panes[index]!;
}

/** Whether it is one of these boards, and still has its place. */
const stays = (board: PlacedBoard, known: readonly PlacedBoard[]): boolean =>
  known.some(({ id, position }) => id === board.id && position === board.position);

/** Its own board or, once that has left, one that has come there since. */
function leaderOf(
  { owner, home }: Plot,
  boards: readonly PlacedBoard[],
  size: Size,
): PlacedBoard | undefined {
  const own = boards.find(({ id }) => id === owner) ?? boards.find(({ id }) => id === home.board.id);
  if (own) return own;
  const [panes, left] = [panesOf(boards, size), rectOf(home, size)];
  return boards.find((board, index) => !stays(board, home.among) && overlap(panes[index]!, left));
}

/** Each plot in the pane of its board, or where that has left it. */
function wantedPlaces({ boards, plots }: PlotMap, size: Size): SlotRect[] {
  return plots.map((plot) => {
    const board = leaderOf(plot, boards, size);
    return rectOf(board ? { ...plot.home, board, among: boards } : plot.home, size);
  });
}

/** The rectangles as they lie, moved and shrunk together no further than the pane demands. */
function fitInto(pane: SlotRect, rects: readonly SlotRect[]): SlotRect[] {
  const { x: left, y: top, w: width, h: height } = around(rects);
  const scale = Math.min(1, pane.w / width, pane.h / height);
  const [spareX, spareY] = [width * (1 - scale), height * (1 - scale)];
  const x0 = clamp(left + spareX / 2, pane.x, pane.x + pane.w - width + spareX);
  const y0 = clamp(top + spareY / 2, pane.y, pane.y + pane.h - height + spareY);
  return rects.map(({ x, y, w, h }) => ({
    x: x0 + (x - left) * scale,
    y: y0 + (y - top) * scale,
    w: w * scale,
    h: h * scale,
  }));
}

function placesOf(map: PlotMap, size: Size): SlotRect[] {
  const wanted = wantedPlaces(map, size);
  return wanted.map((rect, index) => {
    const sharing = cluster(index, wanted);
    if (sharing.length === 1) return rect;
    const homes = sharing.map((each) => rectOf(map.plots[each]!.home, size));
    return fitInto(wanted[widest(sharing, wanted)]!, homes)[sharing.indexOf(index)]!;
  });
}

/** Whoever writes across plots that share a place makes them one, which belongs to the board with the widest pane. */
function joinAcross(map: PlotMap, fresh: readonly Stroke[], size: Size): PlotMap {
  const { boards, plots } = map;
  const places = placesOf(map, size);
  const across = fresh.filter((stroke) => !places.some((place) => holdsAll(place, stroke)));
  const panes = panesOf(boards, size);
  const written = panes.findIndex((pane) => across.some((stroke) => holdsAll(pane, stroke)));
  if (written < 0) return map;

  const board = boards[widest(cluster(written, panes), panes)]!;
  const home: Pane = { board, among: boards, wide: true };
  const whole = rectOf(home, size);
  const wanted = wantedPlaces(map, size);
  const apart = plots.filter(
    (_, index) => !overlap(places[index]!, whole) && !overlap(wanted[index]!, whole),
  );
  // What a board has left may reach further, and is not torn apart.
  if (plots.some((plot, index) => !apart.includes(plot) && !inside(whole, places[index]!))) return map;
  return joinAcross({ boards, plots: [{ owner: board.id, home }, ...apart] }, fresh, size);
}

/** Whoever writes in the plot of a board that has left keeps it when that comes back. */
function takeOver(map: PlotMap, fresh: readonly Stroke[], size: Size): PlotMap {
  const places = placesOf(map, size);
  const written = (index: number) => fresh.some((stroke) => holds(places[index]!, stroke));
  const plots = map.plots.map((plot, index) =>
    written(index) ? { ...plot, owner: plot.home.board.id } : plot,
  );
  return { ...map, plots };
}

/** Gives every board a plot where nobody else's is, and notes the panes of those that have one to themselves. */
function settle(boards: readonly PlacedBoard[], known: readonly Plot[], size: Size): PlotMap {
  const panes = panesOf(boards, size);
  const plots = [...known];
  for (const [index, board] of boards.entries()) {
    const taken = wantedPlaces({ boards, plots }, size).some((place) => overlap(place, panes[index]!));
    if (!taken) plots.push({ owner: board.id, home: { board, among: boards } });
  }
  const wanted = wantedPlaces({ boards, plots }, size);
  const settled = plots.map((plot, index) => {
    const board = cluster(index, wanted).length === 1 && leaderOf(plot, boards, size);
    return board ? { ...plot, home: { ...plot.home, board, among: boards } } : plot;
  });
  return { boards, plots: settled };
}

export const firstMap = (boards: readonly PlacedBoard[], size: Size): PlotMap => settle(boards, [], size);

/** Whether all of it can have been written on these boards. */
export function fitPanes(ink: readonly Stroke[], boards: readonly PlacedBoard[], size: Size): boolean {
  const panes = panesOf(boards, size);
  return ink.every((stroke) => panes.some((pane) => holdsAll(pane, stroke)));
}

/** Lays the page out for these boards and this size. */
export function layPlots(
  map: PlotMap,
  { all, fresh }: PageInk,
  from: Size,
  to: Size,
  boards: readonly PlacedBoard[],
): Laid {
  const before = joinAcross(takeOver(map, fresh, from), fresh, from);
  const old = placesOf(before, from);
  const rests = boards.length === map.boards.length && boards.every((board) => stays(board, map.boards));
  // A plot without ink is in nobody's way, but as long as no board moves no ink takes its place.
  const kept = [...before.plots.keys()].filter(
    (index) => rests || all.some((stroke) => holds(old[index]!, stroke)),
  );
  const plots = kept.map((index) => before.plots[index]!);
  const next = settle(boards, plots, to);
  const places = placesOf(next, to);
  return { map: next, moves: kept.map((index, at) => ({ old: old[index]!, next: places[at]! })) };
}
