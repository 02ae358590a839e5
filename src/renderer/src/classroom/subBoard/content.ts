import type { Extent } from "../../../../shared/size.ts";
import type { BoardDocument, Stroke, SubBoard } from "../../document/document.ts";
import { copySubBoard, createSubBoard } from "../../document/pages.ts";
import { maxSubBoardPages } from "../../storage/boardFile/format.ts";

const maxSteps = 50;

/** The sub-board's pages, which belong to the document, and its own undo. */
export interface SubContent {
  /** Made or mended first. Never to be kept: an undo or an opened file puts another in its place. */
  board(): SubBoard;
  strokes(): readonly Stroke[];
  /** Gives the page in view other strokes. All changes of one gesture are one undo step. */
  change(strokes: Stroke[], gesture: object): void;
  canUndo(): boolean;
  canRedo(): boolean;
  undo(): void;
  redo(): void;
  /** After the document was replaced. */
  forgetSteps(): void;
  /** False at the limit. */
  addPage(): boolean;
  canTurn(by: 1 | -1): boolean;
  turn(by: 1 | -1): void;
}

export function createSubContent(doc: BoardDocument, area: () => Extent): SubContent {
  const past: SubBoard[] = [];
  const undone: SubBoard[] = [];
  let lastGesture: object | undefined;

  function board(): SubBoard {
    doc.subBoard ??= createSubBoard();
    const sub = doc.subBoard;
    const { w, h } = area();
    if (sub.pages.length === 0) sub.pages.push([]);
    if (!(sub.pageIndex in sub.pages)) sub.pageIndex = 0;
    sub.width = Math.max(sub.width, w);
    sub.height = Math.max(sub.height, h);
    return sub;
  }

  function travel(from: SubBoard[], to: SubBoard[]): void {
    const snapshot = from.pop();
    if (!snapshot) return;
    to.push(copySubBoard(board()));
    doc.subBoard = snapshot;
  }

  const canTurn = (by: number) => board().pageIndex + by in board().pages;

  return {
    board,
    strokes: () => board().pages[board().pageIndex]!,

    change(strokes, gesture) {
      const sub = board();
      if (gesture !== lastGesture) {
        past.push(copySubBoard(sub));
        if (past.length > maxSteps) past.shift();
        undone.length = 0;
      }
      lastGesture = gesture;
      sub.pages[sub.pageIndex] = strokes;
    },

    canUndo: () => past.length > 0,
    canRedo: () => undone.length > 0,
    undo: () => travel(past, undone),
    redo: () => travel(undone, past),

    forgetSteps() {
      past.length = undone.length = 0;
    },

    addPage() {
      const sub = board();
      if (sub.pages.length >= maxSubBoardPages) return false;
      sub.pageIndex = sub.pages.push([]) - 1;
      return true;
    },

    canTurn,
    turn(by) {
      if (canTurn(by)) board().pageIndex += by;
    },
  };
}
