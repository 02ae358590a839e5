import type { BoardDocument, BoardPage } from "../board/document.ts";
import { paintSharePage } from "../board/thumbnails.ts";
import type { SlotRect } from "../hid/layout.ts";
import { element } from "../ui/element.ts";
import { createPageCollect, type FlightBox } from "../ui/pageCollect.ts";
import "./collect.css";
import type { PagePreview } from "./panels/pagePreview.ts";

export interface CollectHost {
  doc: BoardDocument;
  preview: PagePreview;
  /** The layer whose place on the screen is the board's. */
  canvas: HTMLCanvasElement;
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

interface Flight {
  from: number;
  landing: number;
  page: BoardPage;
}

const previewHideMs = 5000;
const landingTries = 5;
const widestShot = 960;

export function createCollect({ doc, preview, canvas, color }: CollectHost): Collect {
  const stage = element("div", { id: "board-collect" });
  const flying = createPageCollect(stage);
  let flight: Flight | undefined;
  let frame = 0;
  let hideTimer: ReturnType<typeof setTimeout> | undefined;
  let kept = false;

  document.body.append(stage);

  function renderShot(page: BoardPage): HTMLCanvasElement | undefined {
    const width = page.width > 1 ? page.width : canvas.clientWidth;
    const height = page.height > 1 ? page.height : canvas.clientHeight;
    const surface = document.createElement("canvas");
    const context = surface.getContext("2d");
    if (width < 2 || height < 2 || !context) return undefined;
    const scale = (Math.min(width, widestShot) / width) * window.devicePixelRatio;
    surface.width = Math.max(1, Math.floor(width * scale));
    surface.height = Math.max(1, Math.floor(height * scale));
    context.scale(surface.width / width, surface.height / height);
    paintSharePage(context, page, width, height, color(), "none");
    return surface;
  }

  const onStage = ({ left, top, width, height }: DOMRect): FlightBox => {
    const origin = stage.getBoundingClientRect();
    return { x: left - origin.left, y: top - origin.top, w: width, h: height };
  };

  function slotBox(rect: SlotRect): FlightBox {
    const board = onStage(canvas.getBoundingClientRect());
    return { x: board.x + rect.x, y: board.y + rect.y, w: rect.w, h: rect.h };
  }

  function settle(): void {
    preview.clearLanding();
    preview.show();
    flight = undefined;
  }

  function land(shot: HTMLCanvasElement, from: FlightBox, tries: number): void {
    const box = preview.landingBox();
    if (box) {
      preview.show();
      flying.fly(shot, from, onStage(box), () => {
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
    if (flight) settle();
  }

  return {
    begin(index, page, rect) {
      cancel();
      const shot = renderShot(page);
      if (!shot) return preview.open();
      flight = { from: doc.pageIndex, landing: index, page };
      kept = false;
      preview.armLanding(index);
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
