/*
 * Shows the sub-board as a panel, windowed or full, with its tools, page buttons and grips. The
 * content holds pages and undo steps, the ink area writes on them, and this code keeps the tool,
 * the frame and whether the panel is parked. Buttons that touch pages first finish the running
 * stroke, then act, then refresh. Refresh places the panel and repaints ink and controls; it does
 * nothing while the panel is hidden, so opening has to unhide first.
 */
import type { BoardDocument } from "../../document/document.ts";
import type { Bounds } from "../../document/rotatedBox.ts";
import { applyTexts } from "../../language.ts";
import { element } from "../../ui/element.ts";
import { fluentIcon } from "../../ui/icons.ts";
import { placeBox, windowSize } from "../../ui/place.ts";
import { pointerDrag } from "../../ui/pointerDrag.ts";
import type { BoardSettings } from "../settings.ts";
import { relabel, toolButton } from "../toolbar/toolButton.ts";
import { createSubContent } from "./content.ts";
import { clampFrame, dragFrame, firstFrame, type Grip } from "./frame.ts";
import { createInkArea } from "./inkArea.ts";
import "./subBoard.css";

interface SubBoardHost {
  doc: BoardDocument;
  settings: Readonly<BoardSettings>;
  setActive(on: boolean): void;
  warnMaxPages(): void;
}

interface SubBoardPanel {
  toggle(): void;
  /** Refills the texts in the current language. */
  apply(): void;
  /** Hides it until `unpark`, if it shows. */
  park(): void;
  unpark(): void;
  /** After the document was replaced. */
  replaced(): void;
  /** Keeps what is being written. */
  finish(): void;
  /** After the board's colour, its grid or the window's size changed. */
  refresh(): void;
}

/** A second board with pages and an undo of its own, floating above the first or covering it. */
export function createSubBoardPanel({ doc, settings, setActive, warnMaxPages }: SubBoardHost): SubBoardPanel {
  const content = createSubContent(doc, windowSize);
  let tool: "pen" | "eraser" = "pen";
  let full = false;
  // Set when parking hid the panel, so that unparking doesn't open one the user had closed;
  // opening clears it.
  let parked = false;
  // The windowed place, unset until the first windowed showing. It stays as it is while the panel
  // is full, so switching back finds it.
  let frame: Bounds | undefined;
  const ink = createInkArea({ content, settings, erasing: () => tool === "eraser", changed: paintControls });

  /** What a button does to the pages ends what is being written on them. */
  const acting = (action: () => void) => () => {
    // The contact commits to whichever page is in view, so it must end before a page turn. An undo
    // pressed in the middle of a stroke thus takes back that very stroke.
    ink.finish();
    action();
    refresh();
  };
  const choose = (next: typeof tool) => () => {
    // A running contact keeps the tool it began with, so it ends before the next one is chosen.
    ink.finish();
    tool = next;
    paintControls();
  };
  const turn = (by: 1 | -1) => acting(() => content.turn(by));
  const buttons = {
    close: toolButton("close", "chevronDown", "dialog.close", hide),
    frame: toolButton("frame", "fullscreen", "timer.fullscreen", switchFull),
    pen: toolButton("pen", "pen", "toolbar.pen", choose("pen")),
    eraser: toolButton("eraser", "eraser", "toolbar.eraser", choose("eraser")),
    undo: toolButton("undo", "undo", "toolbar.undo", acting(content.undo)),
    redo: toolButton("redo", "redo", "toolbar.redo", acting(content.redo)),
    newPage: toolButton("newPage", "newPage", "toolbar.new", addPage),
    prevPage: toolButton("prevPage", "prevPage", "toolbar.prev_page", turn(-1)),
    nextPage: toolButton("nextPage", "nextPage", "toolbar.next_page", turn(1)),
  };
  // Left to right in every language, or "2 / 5" could read the other way round.
  const count = element("span", { class: "label", dir: "ltr" });
  const counter = element(
    "div",
    { class: "tool sub-board-counter" },
    element("span", { class: "glyph" }, fluentIcon("pagePreview")),
    count,
  );
  const group = (...members: HTMLElement[]) => element("div", { class: "sub-board-group" }, ...members);
  const panel = element(
    "section",
    { id: "sub-board", hidden: true },
    ink.root,
    element("span", { class: "sub-board-badge" }, fluentIcon("subBoard")),
    element(
      "div",
      { class: "sub-board-tools" },
      group(buttons.close, buttons.frame),
      group(buttons.pen, buttons.eraser, buttons.undo, buttons.redo),
      group(buttons.newPage, buttons.prevPage, counter, buttons.nextPage),
    ),
    element("div", { class: "sub-board-bar", dir: "ltr" }, grip("left"), grip("move"), grip("right")),
  );

  function grip(kind: Grip): HTMLElement {
    const handle = element("span", { "data-grip": kind });
    let atPress: Bounds | undefined;
    pointerDrag(handle, {
      start() {
        // Still unset if the panel has only been shown full; the move then does nothing.
        atPress = frame;
        return true;
      },
      move({ dx, dy }) {
        if (!atPress || full) return;
        // Worked out from the frame at the press, not from the last one, so a pointer that
        // overshoots an edge and returns meets the grip again. The canvases follow the window's
        // size, not the frame's, so no repaint is needed.
        frame = dragFrame(atPress, kind, dx, dy, windowSize());
        placeBox(panel, frame);
      },
    });
    return handle;
  }

  function paintControls(): void {
    // Fetched anew each time, since an undo or a replaced document puts another sub-board in
    // place.
    const { pageIndex, pages } = content.board();
    buttons.pen.classList.toggle("selected", tool === "pen");
    buttons.eraser.classList.toggle("selected", tool === "eraser");
    buttons.undo.disabled = !content.canUndo();
    buttons.redo.disabled = !content.canRedo();
    buttons.prevPage.disabled = !content.canTurn(-1);
    buttons.nextPage.disabled = !content.canTurn(1);
    count.textContent = `${pageIndex + 1} / ${pages.length}`;
  }

  function refresh(): void {
    if (panel.hidden) return;
    const area = windowSize();
    if (full) {
      placeBox(panel, { x: 0, y: 0, ...area });
    } else {
      // The clamped frame is kept: one 864 wide in a window of 600 becomes 600 and stays so when
      // the window grows again.
      frame = frame ? clampFrame(frame, area) : firstFrame(area);
      placeBox(panel, frame);
    }
    ink.paint();
    paintControls();
  }

  function switchFull(): void {
    full = !full;
    panel.classList.toggle("full", full);
    if (full) relabel(buttons.frame, "subBoard", "toolbar.board_in_board_windowed");
    else relabel(buttons.frame, "fullscreen", "timer.fullscreen");
    refresh();
  }

  function addPage(): void {
    // Before the page is added, because the new page comes into view at once and would receive the
    // stroke. At the limit the stroke is still kept, and only the warning follows.
    ink.finish();
    if (content.addPage()) refresh();
    else warnMaxPages();
  }

  function open(): void {
    panel.hidden = false;
    parked = false;
    setActive(true);
    refresh();
  }

  function hide(): void {
    // What is being written is committed, not lost, when the panel closes.
    ink.finish();
    panel.hidden = true;
    setActive(false);
  }

  panel.addEventListener("contextmenu", (event) => event.preventDefault());
  for (const button of Object.values(buttons)) {
    // A press on a button goes no further up the page.
    button.addEventListener("pointerdown", (event) => event.stopPropagation());
  }
  document.body.append(panel);
  return {
    toggle: () => (panel.hidden ? open() : hide()),
    apply: () => applyTexts(panel),
    park() {
      if (panel.hidden) return;
      parked = true;
      hide();
    },
    unpark() {
      if (parked) open();
    },
    finish: ink.finish,
    replaced() {
      // Dropped before hide, which would otherwise commit the old stroke to the new document.
      ink.drop();
      // The steps are snapshots of the earlier document's pages; an undo would bring them into
      // this one.
      content.forgetSteps();
      parked = false;
      hide();
    },
    refresh,
  };
}
