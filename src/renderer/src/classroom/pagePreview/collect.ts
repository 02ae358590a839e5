/*
 * Flies a picture of a page from its slot on the board to its thumbnail in the page list. `begin`
 * paints the picture, frees the place in the list and opens it, then waits frame by frame until
 * the list can say where that place is. One flight at a time is kept in the closure, and both
 * landing and cancelling go through `settle`, which fills the place again and makes the list
 * visible.
 */
import type { Bounds } from "../../../../shared/size.ts";
import type { BoardDocument, BoardPage } from "../../document/document.ts";
import { boardToScreen, boardZoomScale, sizeBitmap } from "../../document/zoom.ts";
import { paintSharePage } from "../../export/thumbnails.ts";
import { element } from "../../ui/element.ts";
import { createPageCollect } from "../../ui/pageCollect.ts";
import type { SlotRect } from "../../writingBoards/layout.ts";
import "./collect.css";
import type { PagePreview } from "./pagePreview.ts";

interface CollectHost {
  doc: BoardDocument;
  preview: PagePreview;
  color(): string;
}

/** Shows a page that a board's key has put aside flying to its place in the page list. */
export interface Collect {
  begin(index: number, page: BoardPage, rect: SlotRect): void;
  cancel(): void;
  /** Cancels a flight whose page is no longer where it was. */
  check(): void;
  /** The user has taken to the page list: it stays open. */
  keepPreview(): void;
}

/**
 * What `check` compares with the document: the page index at the start, and the page expected at
 * its landing index.
 */
interface Flight {
  from: number;
  landing: number;
  page: BoardPage;
}

const previewHideMs = 5000;
const landingTries = 5;
const widestShot = 960;

export function createCollect({ doc, preview, color }: CollectHost): Collect {
  const stage = element("div", { id: "board-collect" });
  const flying = createPageCollect(stage);
  let flight: Flight | undefined;
  let frame = 0;
  let hideTimer: ReturnType<typeof setTimeout> | undefined;
  let kept = false;

  document.body.append(stage);

  function renderShot(page: BoardPage): HTMLCanvasElement {
    const { width, height } = page;
    const shot = element("canvas");
    // Wide pages are painted smaller, narrow ones at their own size: 1920 gives a scale of 0.5,
    // 800 stays at 1.
    const scale = Math.min(1, widestShot / width);
    const ratio = scale * sizeBitmap(shot, width * scale, height * scale);
    const surface = shot.getContext("2d")!;
    surface.scale(ratio, ratio);
    paintSharePage(surface, page, width, height, color(), "none");
    return shot;
  }

  /** Where the slot shows on the screen, also on a zoomed board. */
  function slotBox({ x, y, w, h }: SlotRect): Bounds {
    const scale = boardZoomScale();
    return { ...boardToScreen(x, y), w: w * scale, h: h * scale };
  }

  function settle(): void {
    preview.clearLanding();
    preview.show();
    flight = undefined;
  }

  function land(shot: HTMLCanvasElement, from: Bounds, tries: number): void {
    const box = preview.landingBox();
    if (box) {
      preview.show();
      flying.fly(shot, from, { x: box.x, y: box.y, w: box.width, h: box.height }, () => {
        settle();
        if (!kept) hideTimer = setTimeout(preview.close, previewHideMs);
      });
    } else if (tries > 1) {
      // The list may still be scrolling the new page into view.
      frame = requestAnimationFrame(() => land(shot, from, tries - 1));
    } else settle();
  }

  function cancel(): void {
    cancelAnimationFrame(frame);
    clearTimeout(hideTimer);
    flying.cancel();
    // Without a flight there is nothing to settle, so an idle call leaves the list as it is.
    if (flight) settle();
  }

  return {
    begin(index, page, rect) {
      // Has to come first: settling an earlier flight clears the landing place and would undo the
      // one armed below.
      cancel();
      const shot = renderShot(page);
      flight = { from: doc.pageIndex, landing: index, page };
      kept = false;
      preview.armLanding(index);
      // Only a closed list is held invisible; one that the user already sees stays visible.
      if (!preview.isOpen()) preview.hold();
      preview.open();
      frame = requestAnimationFrame(() => land(shot, slotBox(rect), landingTries));
    },
    cancel,
    check() {
      if (flight && (doc.pageIndex !== flight.from || doc.pages[flight.landing] !== flight.page)) cancel();
    },
    keepPreview() {
      kept = true;
      clearTimeout(hideTimer);
    },
  };
}
