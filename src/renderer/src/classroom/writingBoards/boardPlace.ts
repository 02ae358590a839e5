import type { BoardCard } from "../../../../shared/boards.ts";
import type { Point } from "../../document/document.ts";
import { contentRect, layout2ShownPosition, type SlotRect } from "../../writingBoards/layout.ts";
import type { BoardRoster } from "../../writingBoards/roster.ts";
import type { BoardSettings } from "../settings.ts";

export interface BoardPlaceHost {
  roster: Pick<BoardRoster, "current" | "subscribe">;
  /** The input layer; its laid-out size is the canvas size. */
  canvas: HTMLElement;
  settings: Pick<BoardSettings, "layout2CrossProject">;
}

/** Where the boards write on the canvas, in dip. */
interface BoardPlace {
  find(deviceIndex: number): BoardCard | undefined;
  shownPosition(board: BoardCard): number;
  /** The board's letterbox in its slot; none for a board without a slot. `scale` is for a canvas of another size. */
  rect(board: BoardCard, scale?: Point): SlotRect | undefined;
}

export function createBoardPlace({ roster, canvas, settings }: BoardPlaceHost): BoardPlace {
  const shownPosition = (board: BoardCard) =>
    layout2ShownPosition(board.position, settings.layout2CrossProject);
  return {
    find: (deviceIndex) => roster.current().boards.find((board) => board.deviceIndex === deviceIndex),
    shownPosition,
    rect: (board, { x, y } = { x: 1, y: 1 }) =>
      contentRect(
        shownPosition(board),
        board.widthMm,
        board.heightMm,
        canvas.clientWidth * x,
        canvas.clientHeight * y,
      ),
  };
}
