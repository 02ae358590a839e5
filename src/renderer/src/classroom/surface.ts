import { createBackground } from "../document/background.ts";
import type { BoardDocument } from "../document/document.ts";
import { type BoardHistory, createHistory } from "../document/history.ts";
import { expectTurns } from "../document/images.ts";
import { createDocument, currentPage } from "../document/pages.ts";
import { createPageTexts, type PageTextEditor } from "../document/textEditor.ts";
import { clipToZoom } from "../document/zoom.ts";
import { createEraserTool } from "../ink/eraserTool.ts";
import { createLiveInk, type LiveInk } from "../ink/liveInk.ts";
import { createPenTool } from "../ink/penTool.ts";
import { type BoardView, createView } from "../ink/view.ts";
import type { Tool } from "./commands.ts";
import { createLaserLayer, type LaserLayer } from "./input/laser.ts";
import { bindInput, type PointerTakers } from "./input/pointerInput.ts";
import { type BoardSelection, createSelection } from "./input/selection.ts";
import type { BoardSettings } from "./settings.ts";

interface SurfaceHost {
  settings: BoardSettings;
  tool(): Tool;
  takers: Readonly<PointerTakers>;
  /** A press on the board, before it goes anywhere. */
  onPress(): void;
  /** Another page may come into view with the next paint. */
  beforePaint(): void;
}

/** The document with the layers that show it, and what mouse, touch and screen pens do there. */
export interface Surface {
  doc: BoardDocument;
  history: BoardHistory;
  /** The layer that takes the pointers; its place and size are the board's. */
  canvas: HTMLCanvasElement;
  view: BoardView;
  ink: LiveInk;
  laser: LaserLayer;
  selection: BoardSelection;
  texts: PageTextEditor;
  paintBackground(): void;
  /** What does not move: committed ink, pictures and texts. */
  paintStill(): void;
  /** The page in view. */
  paint(): void;
  /** Every layer, after the zoom changed. */
  repaint(): void;
  /** Keeps what is being written and typed, before another page or program takes its place. */
  finishWork(): void;
  /** The board is about to move under the pointers: what they do ends where it is, and pens write on elsewhere. */
  letGo(): void;
  /** Drops what the pointers are doing, and the selection. */
  release(): void;
  /** Fits the layers to the window. */
  resize(): void;
}

function layer(id: string): HTMLCanvasElement {
  const canvas = document.querySelector<HTMLCanvasElement>(`canvas#${id}`)!;
  clipToZoom(canvas);
  return canvas;
}

export function createSurface({ settings, tool, takers, onPress, beforePaint }: SurfaceHost): Surface {
  const doc = createDocument();
  const history = createHistory();
  const canvas = layer("wet");
  const view = createView(layer("hl"), layer("hl-live"), layer("dry"), canvas);
  const ground = layer("bg");
  const background = createBackground(ground);
  const laser = createLaserLayer(layer("laser"));
  const pen = createPenTool();
  const ink = createLiveInk({ pen, doc, history, view });

  const selection = createSelection({
    doc,
    history,
    canvas: layer("select"),
    paint: paintStill,
    beginTextEdit: (item) => texts.begin(item),
  });
  const texts = createPageTexts({
    doc,
    history,
    back: layer("texts"),
    front: layer("texts-front"),
    board: canvas,
    boardColor: () => settings.boardColor,
    paint: paintStill,
    select: (item) => selection.selectTexts([item]),
    clearSelection: selection.clear,
    refresh: selection.refresh,
  });
  const input = bindInput(canvas, {
    getTool: tool,
    pen,
    ink,
    eraser: createEraserTool(() => settings.eraserRadius),
    doc,
    history,
    settings,
    view,
    laser,
    selection,
    takers,
    onBoardDown: onPress,
    commitTexts: texts.commit,
  });

  function paintBackground() {
    background.paint(settings.boardColor, settings.boardGrid);
  }

  // Whenever the graphics card was reset.
  ground.addEventListener("contextrestored", paintBackground);

  function paintStill() {
    view.paintDry(selection.still(currentPage(doc)));
    texts.paint();
  }

  function paint() {
    beforePaint();
    view.turnTo(selection.still(currentPage(doc)));
    expectTurns(doc);
    texts.paint();
    input.redraw();
  }

  return {
    doc,
    history,
    canvas,
    view,
    ink,
    laser,
    selection,
    texts,
    paintBackground,
    paintStill,
    paint,
    repaint() {
      paintBackground();
      paintStill();
      input.redraw();
      selection.resize();
      laser.resize();
    },
    finishWork() {
      texts.commit();
      input.finish();
    },
    letGo: input.letGo,
    release: input.clear,
    resize() {
      view.resize();
      laser.resize();
      selection.resize();
      background.resize();
      paintBackground();
      paint();
    },
  };
}
