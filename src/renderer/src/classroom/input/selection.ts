import type {
  BoardDocument,
  BoardPage,
  PageImage,
  PageText,
  Point,
  Stroke,
} from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { currentPage, replaceRecords } from "../../document/pages.ts";
import { boxContains, topItemAt } from "../../document/rotatedBox.ts";
import {
  boardBox,
  boardToScreen,
  clearBoard,
  laidOutRect,
  pointerOnBoard,
  restCanvas,
  sizeBitmap,
} from "../../document/zoom.ts";
import { samplesOf } from "../../ink/pointerSamples.ts";
import type { PointerTaker } from "./pointerInput.ts";
import "./selection.css";
import { createCarriedInk } from "./selectionCarry.ts";
import { type Drag, startDrag } from "./selectionDrag.ts";
import { type Frame, frameAround, frameSpan, type Grip, gripAt } from "./selectionFrame.ts";
import { type Gesture, moving, resizing, turning } from "./selectionGestures.ts";
import {
  addCopies,
  areInFront,
  bringToFront,
  colorOf,
  nothing,
  recolored,
  removeItems,
  replaceItems,
  type Selected,
  stillOn,
} from "./selectionItems.ts";
import { createLasso, type Lasso, lassoed } from "./selectionLasso.ts";
import { drawFrame, drawLasso } from "./selectionMarks.ts";
import { createSelectionMenu } from "./selectionMenu.ts";
import { createTaps } from "./selectionTaps.ts";

interface BoardSelectionHost {
  doc: BoardDocument;
  history: Pick<BoardHistory, "remember" | "forget">;
  /** The layer for the marks; it lies above all others and takes no pointers. */
  canvas: HTMLCanvasElement;
  /** Repaints what does not move: ink, pictures and texts. */
  paint(): void;
  beginTextEdit(item: PageText): void;
}

/** What is selected on the page in view: how it is picked, and changed by hand or by the menu beside it. */
export interface BoardSelection extends PointerTaker {
  clear(): void;
  /** The page has the new strokes in the place of the old ones, one for one. */
  follow(old: readonly Stroke[], next: readonly Stroke[]): void;
  /** After the window or the zoom changed. */
  resize(): void;
  /** After others changed something on the page. */
  refresh(): void;
  /** Refills the texts in the current language. */
  apply(): void;
  copy(): void;
  remove(): void;
  bringToFront(): void;
  toggleColors(): void;
  selectStrokes(items: readonly Stroke[]): void;
  selectTexts(items: readonly PageText[]): void;
  selectImages(items: readonly PageImage[]): void;
  /** The page without the strokes that are in the hand: they are shown there and not among the ink. */
  still(page: BoardPage): BoardPage;
  /** Whether the stroke is in the hand, and no longer where the page has it. */
  carries(stroke: Stroke): boolean;
}

/** The pointer that pressed the board, and what it draws or moves. */
interface Hold {
  readonly pointerId: number;
  readonly work: { readonly lasso: Lasso } | { readonly drag: Drag };
  point: Point;
  drags: boolean;
}

const cursors: Readonly<Record<Grip, string>> = {
  tl: "nwse-resize",
  br: "nwse-resize",
  tr: "nesw-resize",
  bl: "nesw-resize",
  rotation: "grab",
  inside: "move",
};

export function createSelection(host: BoardSelectionHost): BoardSelection {
  const { doc, history, canvas, paint } = host;
  const surface = canvas.getContext("2d")!;
  const carried = createCarriedInk(canvas);
  const taps = createTaps();
  const menu = createSelectionMenu({ bringToFront: toFront, toggleColors, copy, remove, recolor });
  let selected = nothing;
  /** What was selected before the pointer pressed the board. */
  let earlier = nothing;
  /** Around what is selected, as it is shown now. */
  let frame: Frame | undefined;
  let hold: Hold | undefined;
  let nextStep = 0;
  /** The element under the pointer, which shows the cursor. */
  let pointed: HTMLElement | undefined;

  function select(next: Selected): void {
    selected = next;
    frame = frameAround(selected);
  }

  /** Others change the page too: what they replaced goes on, what they cut or removed is no longer selected. */
  function update(): void {
    select(stillOn(currentPage(doc), selected));
  }

  function show(): void {
    const lasso = hold && "lasso" in hold.work && hold.work.lasso.points.length > 1 && hold.work.lasso;
    clearBoard(surface, canvas);
    if (lasso) drawLasso(surface, lasso.points);
    else if (frame) drawFrame(surface, frame);
    restCanvas(canvas, Boolean(lasso || frame));
    if (frame && !hold) placeMenu(frame);
    else menu.hide();
  }

  function placeMenu(around: Frame): void {
    const { box } = around;
    const { top, bottom } = frameSpan(around);
    const origin = laidOutRect(canvas);
    const start = boardToScreen(box.x, top);
    const end = boardToScreen(box.x + box.w, bottom);
    const anchor = {
      left: origin.left + start.x,
      right: origin.left + end.x,
      top: origin.top + start.y,
      bottom: origin.top + end.y,
    };
    menu.show(anchor, selected.kind === "images" ? "below" : "above", colorOf(selected));
  }

  function setCursor({ target }: PointerEvent, cursor: string): void {
    if (target instanceof HTMLElement) pointed = target;
    if (pointed) pointed.style.cursor = cursor;
  }

  function cursorAt(point: Point): string {
    const grip = frame && gripAt(selected, frame, point, false);
    return grip ? cursors[grip] : "default";
  }

  /* What the hand does. */

  const pointAt = ({ clientX, clientY }: PointerEvent) => pointerOnBoard(canvas, clientX, clientY);

  function gestureFrom(grip: Grip, press: Point, around: Frame): Gesture {
    if (grip === "rotation" && selected.kind === "images" && around.rotation) {
      return turning(selected.items, around.rotation.pivot, press);
    }
    if (grip !== "rotation" && grip !== "inside") return resizing(selected, around, grip, press);
    return moving(selected, around, press);
  }

  function follow(held: Hold, event: PointerEvent): void {
    held.point = pointAt(event);
    held.drags = taps.drags(event);
  }

  /** However often the pointer reports, the board is painted once a frame. */
  function step(): void {
    nextStep = 0;
    if (!hold) return;
    if ("drag" in hold.work && hold.drags) frame = hold.work.drag.to(hold.point);
    show();
  }

  /** Ends what the hand does without its lifting. */
  function letGo(): void {
    if (hold && "drag" in hold.work) hold.work.drag.cancel();
    hold = undefined;
    cancelAnimationFrame(nextStep);
    nextStep = 0;
  }

  function down(event: PointerEvent): boolean {
    if (hold) return false;
    update();
    earlier = selected;
    const point = pointAt(event);
    const finger = event.pointerType !== "mouse";
    const held = frame && gripAt(selected, frame, point, finger);
    if (!held) select(pickAt(currentPage(doc), point));
    const grip = held ?? "inside";
    const [text] = selected.kind === "texts" && selected.items.length === 1 ? selected.items : [];
    if (grip === "inside" && text && boxContains(text, point) && taps.again(text, event)) {
      // The browser's own double click would land in the editor that opens here, and select a word to type over.
      event.preventDefault();
      show();
      host.beginTextEdit(text);
      return false;
    }
    const work = frame
      ? { drag: startDrag(host, carried, selected, frame, gestureFrom(grip, point, frame)) }
      : { lasso: createLasso(point) };
    taps.press(event);
    hold = { pointerId: event.pointerId, work, point, drags: false };
    setCursor(event, grip === "rotation" ? "grabbing" : cursorAt(point));
    show();
    return true;
  }

  function move(event: PointerEvent): void {
    if (hold?.pointerId !== event.pointerId) {
      if (!hold && frame) setCursor(event, cursorAt(pointAt(event)));
      return;
    }
    follow(hold, event);
    if ("lasso" in hold.work) for (const sample of samplesOf(event)) hold.work.lasso.add(pointAt(sample));
    if (nextStep === 0) nextStep = requestAnimationFrame(step);
  }

  function up(event: PointerEvent): void {
    if (hold?.pointerId !== event.pointerId) return;
    follow(hold, event);
    const { work, point } = hold;
    cancelAnimationFrame(nextStep);
    if ("lasso" in work) {
      work.lasso.add(point);
      selected = lassoed(currentPage(doc), work.lasso.points);
    } else {
      step();
      selected = work.drag.end();
    }
    hold = undefined;
    update();
    show();
    if (frame) setCursor(event, cursorAt(point));
  }

  function cancel(): void {
    if (!hold) return;
    if ("drag" in hold.work) hold.work.drag.takeBack();
    letGo();
    taps.forget();
    select(earlier);
    update();
    show();
  }

  /* What the menu does. */

  /** Runs on what is still on the page, unless a hand is moving it. */
  function command(run: (page: BoardPage) => void): void {
    if (hold) return;
    update();
    if (selected.items.length > 0) run(currentPage(doc));
    menu.hideColors();
    show();
  }

  /** Changes the page as one undo step; the work answers what is selected then. */
  function change(work: () => Selected): void {
    history.remember(doc);
    select(work());
    paint();
  }

  function toFront(): void {
    command((page) => {
      if (!areInFront(page, selected)) change(() => bringToFront(page, selected));
    });
  }

  function toggleColors(): void {
    if (!hold) menu.toggleColors();
  }

  function copy(): void {
    command((page) => change(() => addCopies(page, selected)));
  }

  function remove(): void {
    command((page) =>
      change(() => {
        removeItems(page, selected);
        return nothing;
      }),
    );
  }

  function recolor(color: string): void {
    command((page) => {
      const next = recolored(selected, color);
      if (!next) return;
      change(() => {
        replaceItems(page, selected, next);
        return next;
      });
    });
  }

  /** Selects what others have put on the page. */
  function selectItems(items: Selected): void {
    letGo();
    menu.hideColors();
    select(items);
    update();
    paint();
    show();
  }

  /** What the hand holds is looked after once it lets go. */
  function refresh(): void {
    if (hold || selected.items.length === 0) return;
    update();
    show();
  }

  function resize(): void {
    const { width, height } = boardBox(canvas);
    sizeBitmap(canvas, width, height);
    if (!hold) update();
    show();
  }

  resize();

  return {
    down,
    move,
    up,
    cancel,
    clear() {
      letGo();
      taps.forget();
      if (selected.items.length > 0 && pointed) pointed.style.cursor = "default";
      select(nothing);
      show();
    },
    follow(old, next) {
      if (selected.kind !== "strokes" || selected.items.length === 0) return;
      const items = [...selected.items];
      replaceRecords(items, new Map(old.map((stroke, index) => [stroke, next[index]!])));
      select({ kind: "strokes", items });
    },
    resize,
    refresh,
    apply: menu.apply,
    copy,
    remove,
    bringToFront: toFront,
    toggleColors,
    selectStrokes: (items) => selectItems({ kind: "strokes", items }),
    selectTexts: (items) => selectItems({ kind: "texts", items }),
    selectImages: (items) => selectItems({ kind: "images", items }),
    carries: (stroke) => carried.strokes().has(stroke),
    still(page) {
      const lifted = carried.strokes();
      return lifted.size === 0
        ? page
        : { ...page, strokes: page.strokes.filter((stroke) => !lifted.has(stroke)) };
    },
  };
}

/** What a tap at the point means; strokes are only picked by a lasso. */
function pickAt({ texts, images }: BoardPage, point: Point): Selected {
  const text = topItemAt(texts, point);
  if (text) return { kind: "texts", items: [text] };
  const image = topItemAt(images, point);
  return image ? { kind: "images", items: [image] } : nothing;
}
