import type { Size } from "../../../shared/size.ts";
import type { BoardDocument, Stroke } from "../document/document.ts";
import { createDocument, currentPage } from "../document/pages.ts";
import { boardBox, isBoardSize } from "../document/zoom.ts";
import { createLiveInk, type LiveInk } from "../ink/liveInk.ts";
import { createPenTool } from "../ink/penTool.ts";
import { type BoardView, createView } from "../ink/view.ts";

/** The document with the layers that show it. */
export interface MeetingSurface {
  doc: BoardDocument;
  /** The area under the toolbar, which every layer covers. */
  stage: HTMLElement;
  view: BoardView;
  ink: LiveInk;
  /** As `resize` found it last, so that no pen sample has to ask the layout. */
  size(): Size;
  /** Fits the layers to the stage, which empties them; false when the stage has no size to speak of. */
  resize(): boolean;
  paintPage(): void;
  /** Forgets what is being written. */
  dropLive(): void;
}

/** No control of the meeting reaches an undo history; editing keeps steps of its own. */
export const noHistory = { remember() {} };

export function createSurface(stage: HTMLElement, onCommit: (stroke: Stroke) => void): MeetingSurface {
  const layer = (id: string) => stage.querySelector<HTMLCanvasElement>(`canvas#${id}`)!;
  const doc = createDocument();
  const view = createView(layer("hl"), layer("hl-live"), layer("dry"), layer("wet"));
  const ink = createLiveInk({ pen: createPenTool(), doc, history: noHistory, view, onCommit });
  let size: Size = { width: 0, height: 0 };
  let frame = 0;

  /** Once a frame, however many samples came. */
  function paintLive(): void {
    if (frame) return;
    frame = requestAnimationFrame(() => {
      frame = 0;
      ink.paint();
      view.paintTips();
    });
  }

  ink.setPainter(paintLive, paintLive);

  return {
    doc,
    stage,
    view,
    ink,
    size: () => size,
    resize() {
      const box = boardBox(stage);
      // The ink must not shrink with a window that goes.
      if (!isBoardSize(box)) return false;
      size = box;
      view.resize();
      paintLive();
      return true;
    },
    paintPage: () => view.turnTo(currentPage(doc)),
    dropLive() {
      ink.clear();
      view.clearWet();
    },
  };
}
