import type { BoardCard } from "../../../shared/boards.ts";
import type { BoardPage, Stroke } from "../document/document.ts";
import { currentPage } from "../document/pages.ts";
import type { SlotRect } from "../writingBoards/layout.ts";
import type { BoardRoster } from "../writingBoards/roster.ts";
import { letterboxOf, meetingWritingRect } from "./panes/glassPanes.ts";
import { paintBoardGlasses } from "./panes/paintPanes.ts";
import { createWritingAreas } from "./panes/writingAreas.ts";
import { livePage, type StrokesChange } from "./paper.ts";
import { measureSignBand, signersOf } from "./signatures/band.ts";
import { createSignRule } from "./signatures/rule.ts";
import type { MeetingSurface } from "./surface.ts";

interface LayoutHost {
  surface: MeetingSurface;
  roster: BoardRoster;
  signPage(): BoardPage | undefined;
  reserveCorner(): boolean;
  /** The page's strokes, and those that Undo can bring back. */
  inkOf(page: BoardPage): readonly Stroke[];
  changeStrokes(page: BoardPage, change: StrokesChange): void;
  pauseBoards(): void;
  /** The ink of some page has got another place. */
  onMoved(): void;
}

/** Where everything lies on the stage: the signature band, the writing area above it, and the boards' panes in that. */
export interface MeetingLayout {
  update(): void;
  /** The board if it takes part: only those that are ready do. */
  find(deviceIndex: number): BoardCard | undefined;
  /** Where the board writes: on the live page, whichever is in view. */
  rect(board: BoardCard): SlotRect | undefined;
  /** The board's shape on the page in view. */
  letterbox(board: BoardCard): SlotRect | undefined;
}

export function createLayout(host: LayoutHost): MeetingLayout {
  const { surface, roster } = host;
  const { doc, stage, size } = surface;
  const boards = () => roster.current().boards.filter(({ ready }) => ready);
  const areas = createWritingAreas({
    doc,
    size,
    boards,
    inkOf: host.inkOf,
    finishInk(page) {
      if (page === livePage(doc)) host.pauseBoards();
    },
    changeStrokes: host.changeStrokes,
  });
  const showRule = createSignRule(stage);
  const glasses = stage.querySelector<HTMLElement>("#board-glasses")!;
  const sizeInView = () => areas.mapSize(currentPage(doc));
  const paintGlasses = () => paintBoardGlasses(glasses, sizeInView(), boards());

  function bandOf(page: BoardPage) {
    const signers = signersOf(page).length;
    if (signers === 0 && page !== host.signPage()) return undefined;
    return measureSignBand(size().width, size().height, signers, host.reserveCorner());
  }

  roster.subscribe(() => {
    if (areas.followProjection()) host.onMoved();
    paintGlasses();
  });

  return {
    update() {
      let moved = areas.scaleWithCanvas();
      for (const page of doc.pages) {
        const band = bandOf(page);
        if (page === currentPage(doc)) showRule(band);
        moved = areas.syncProjection(page, band?.ruleTop) || moved;
      }
      paintGlasses();
      if (moved) host.onMoved();
    },
    find: (deviceIndex) => boards().find((board) => board.deviceIndex === deviceIndex),
    rect: (board) => meetingWritingRect(boards(), board, areas.mapSize(livePage(doc))),
    letterbox: (board) => letterboxOf(board, sizeInView()),
  };
}
