import type { Size } from "../../../shared/size.ts";
import { createBackground } from "../document/background.ts";
import type { BoardDocument, Point } from "../document/document.ts";
import { type BoardHistory, createHistory } from "../document/history.ts";
import { expectTurns } from "../document/images.ts";
import { createDocument, currentPage } from "../document/pages.ts";
import { createPageTexts, type PageTextEditor } from "../document/textEditor.ts";
import { boardBox, clipToZoom, isBoardSize } from "../document/zoom.ts";
import { createLiveInk, type LiveInk } from "../ink/liveInk.ts";
import { writtenPage } from "../ink/pageFit.ts";
import { createPenTool } from "../ink/penTool.ts";
import { type BoardView, createView } from "../ink/view.ts";
import type { Tool } from "./commands.ts";
import { createLaserLayer, type LaserLayer } from "./input/laser.ts";
import { bindInput, type PointerTakers } from "./input/pointerInput.ts";
import { type BoardSelection, createSelection } from "./input/selection.ts";
import { createPageInView } from "./pageInView.ts";
import type { BoardSettings } from "./settings.ts";

interface SurfaceHost {
  settings: BoardSettings;
  tool(): Tool;
  takers: Readonly<PointerTakers>;
  /** A press on the board, before it goes anywhere. */
  onPress(): void;
  /** Another page may come into view with the next paint. */
  beforePaint(): void;
  /** The board has another size, by these factors, and what lies on it goes along. */
  onRescale(scale: Point): void;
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
  /** Whether somebody is drawing what no page holds yet. */
  drawing(): boolean;
  /** Whether somebody drags what another tool would end. */
  dragging(): boolean;
  /** Keeps what is being written and typed, before another page or program takes its place. */
  finishWork(): void;
  /** The board is about to move under the pointers: what they do ends where it is, and pens write on elsewhere. */
  letGo(): void;
  /**
   * The browser tells of another size only with the next frame. What somebody writes before that belongs to the board of
   * that size already.
   */
  catchUp(): void;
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

export function createSurface(host: SurfaceHost): Surface {
  const { settings, tool, takers, onPress, beforePaint } = host;
  const doc = createDocument();
  const history = createHistory(writtenPage);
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
    doc,
    history,
    settings,
    view,
    laser,
    selection,
    takers,
    onBoardDown: onPress,
    catchUp,
    commitTexts: texts.commit,
  });

  /** What the page in view is laid out for; none before the window has a size. */
  let board: Size | undefined;

  /** The size that the window gives the board now, unless it says nothing. */
  function given(): Size | undefined {
    const size = boardBox(canvas);
    return isBoardSize(size) ? size : undefined;
  }

  function catchUp() {
    const now = given() ?? board;
    if (now?.width !== board?.width || now?.height !== board?.height)
      window.dispatchEvent(new Event("resize"));
  }

  function measure() {
    const next = given();
    if (!next) return;
    const scale = board && { x: next.width / board.width, y: next.height / board.height };
    board = next;
    if (!scale || (scale.x === 1 && scale.y === 1)) return;
    input.rescale(scale);
    laser.rescale(scale);
    host.onRescale(scale);
  }

  const fitPageInView = createPageInView(doc, selection.follow);

  function layOut() {
    if (board) fitPageInView(board);
  }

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
    layOut();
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
    drawing: input.drawing,
    dragging: input.dragging,
    finishWork() {
      texts.commit();
      input.finish();
    },
    letGo: input.letGo,
    catchUp,
    release: input.clear,
    resize() {
      measure();
      layOut();
      view.resize();
      laser.resize();
      selection.resize();
      background.resize();
      paintBackground();
      paint();
    },
  };
}
