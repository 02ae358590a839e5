import type { BoardCard } from "../../../../shared/boards.ts";
import type { BoardDocument, BoardPage, Stroke } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { createPage, maxPages } from "../../document/pages.ts";
import { boundsContain, pointBounds } from "../../document/rotatedBox.ts";
import type { LiveInk } from "../../ink/liveInk.ts";
import { fittedPage } from "../../ink/pageFit.ts";
import type { SlotRect } from "../../writingBoards/layout.ts";
import type { CommandName } from "../commands.ts";
import { type BoardPlaceHost, createBoardPlace } from "./boardPlace.ts";

export interface HidShortcutsHost extends BoardPlaceHost {
  ink: Pick<LiveInk, "endIndex">;
  doc: BoardDocument;
  history: Pick<BoardHistory, "remember">;
  run(name: CommandName): void;
  /** Writes on with the plain pen in this colour. */
  setPen(color: string): void;
  refreshed(): void;
  /** Shows the new page flying from the slot to its place in the page list. */
  collected(index: number, page: BoardPage, rect: SlotRect): void;
  warnMaxPages(): void;
  /** Whether the board has stepped aside to the desktop. */
  isAway(): boolean;
  /** No key does anything then. */
  resting(): boolean;
  leaveDesktop(): void;
  showWritingPage(): void;
  zoomTo(deviceIndex: number): void;
  toggleZoom(deviceIndex: number): void;
  clearZoom(): void;
  aiShortcut(): void;
  toggleLock(): void;
}

const white = "#ffffff";
const red = "#e53935";
const blue = "#1e88e5";

/** Whether the middle of the stroke lies in the rectangle. */
function liesIn(stroke: Stroke, rect: SlotRect): boolean {
  const box = pointBounds(stroke.points);
  return box !== undefined && boundsContain(rect, { x: box.x + box.w / 2, y: box.y + box.h / 2 });
}

/** The stroke as it looks when the rectangle fills the canvas; its width stays. */
function enlarge(stroke: Stroke, rect: SlotRect, width: number, height: number): Stroke {
  const scale = Math.min(width / rect.w, height / rect.h);
  const left = (width - rect.w * scale) / 2;
  const top = (height - rect.h * scale) / 2;
  const points = stroke.points.map((point) => ({
    ...point,
    x: (point.x - rect.x) * scale + left,
    y: (point.y - rect.y) * scale + top,
  }));
  return { ...stroke, points };
}

/** Lets the keys on the boards' frames run the page. */
export function createHidShortcuts(host: HidShortcutsHost): void {
  const { doc, history, canvas, ink } = host;
  const place = createBoardPlace(host);

  function prepareZoom() {
    host.leaveDesktop();
    if (doc.pageIndex !== 0) host.showWritingPage();
  }

  /** The first page's strokes as they lie on the boards, also while another page is in view. */
  function writtenOnBoards(): readonly Stroke[] {
    const page = doc.pages[0]!;
    if (doc.pageIndex === 0) return page.strokes;
    const board = { width: canvas.clientWidth, height: canvas.clientHeight };
    return fittedPage({ ...page, images: [], texts: [] }, board).strokes;
  }

  function clearSlot(board: BoardCard) {
    const rect = place.rect(board);
    if (!rect) return;
    ink.endIndex(board.deviceIndex);
    const page = doc.pages[0]!;
    const lying = writtenOnBoards();
    const kept = page.strokes.filter((_, index) => !liesIn(lying[index]!, rect));
    if (kept.length === page.strokes.length) return;
    history.remember(doc);
    page.strokes = kept;
    host.refreshed();
  }

  function saveSlot(board: BoardCard) {
    const rect = place.rect(board);
    if (!rect) return;
    ink.endIndex(board.deviceIndex);
    const picked = writtenOnBoards().filter((stroke) => liesIn(stroke, rect));
    if (picked.length === 0) return;
    if (doc.pages.length >= maxPages) return host.warnMaxPages();
    const { clientWidth: width, clientHeight: height } = canvas;
    const { background, grid } = doc.pages[0]!;
    const page: BoardPage = {
      ...createPage(),
      background,
      grid,
      width,
      height,
      strokes: picked.map((stroke) => enlarge(stroke, rect, width, height)),
    };
    history.remember(doc);
    const index = doc.pageIndex + 1;
    doc.pages.splice(index, 0, page);
    host.refreshed();
    host.collected(index, page, rect);
  }

  const whenVisible = (act: () => void) => () => {
    if (!host.isAway()) act();
  };

  /** By the number that a key sends. */
  const actions: ((board: BoardCard) => void)[] = [
    (board) => {
      prepareZoom();
      host.toggleZoom(board.deviceIndex);
    },
    clearSlot,
    () => host.run("desktop"),
    saveSlot,
    () => host.setPen(white),
    () => host.setPen(red),
    () => host.setPen(blue),
    whenVisible(() => host.run("prevPage")),
    whenVisible(() => host.run("nextPage")),
    whenVisible(host.aiShortcut),
    () => host.run("share"),
    () => host.run("record"),
    (board) => {
      prepareZoom();
      host.zoomTo(board.deviceIndex);
    },
    () => {
      prepareZoom();
      host.clearZoom();
    },
    () => host.toggleLock(),
  ];

  window.api?.onBoardsShortcut(({ deviceIndex, action }) => {
    const board = place.find(deviceIndex);
    if (board && !host.resting()) actions[action]?.(board);
  });
}
