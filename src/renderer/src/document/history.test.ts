/*
 * Checks that undo and redo bring a board document back to exact earlier states. The tests call
 * remember or keep before they change the document in place, then compare what undo and redo leave
 * with the earlier content, either whole or as the first x of the strokes. The order matters: a
 * step holds the state before its change. A gesture object passed to remember ties several changes
 * to one step.
 */
import { describe, expect, it } from "vitest";
import type { BoardDocument, PageImage, PageText, Stroke } from "./document.ts";
import { createHistory } from "./history.ts";
import { addPage, copyDocument, createDocument, createPage, deletePage, replaceRecords } from "./pages.ts";

/**
 * The x of the single point serves as the stroke's name in the expectations.
 */
function stroke(x: number): Stroke {
  return { color: "#ffffff", size: 2, kind: "pen", pointer: "pen", points: [{ x, y: 0, pressure: 0.5 }] };
}

const placed = { centerX: 9, centerY: 9, width: 5, height: 5, angleDegrees: 0, zIndex: 0, aboveInk: false };
const picture: PageImage = { ...placed, id: "1", pngBase64: "AAAA" };
const note: PageText = {
  ...placed,
  id: "2",
  text: "first",
  fontFamily: "",
  fontSize: 28,
  fontBold: false,
  color: "#ffffff",
};

/** The pages as lists of the strokes' first x. */
function ink(document: BoardDocument): number[][] {
  return document.pages.map((page) => page.strokes.map(({ points }) => points[0]!.x));
}

describe("history", () => {
  it("walks back and forth through edits of every kind", () => {
    const document = createDocument();
    const history = createHistory();
    const edits: ((document: BoardDocument) => void)[] = [
      ({ pages }) => pages[0]!.strokes.push(stroke(1), stroke(2), stroke(3)),
      ({ pages }) => pages[0]!.strokes.splice(1, 1, stroke(21), stroke(22)),
      ({ pages }) => replaceRecords(pages[0]!.strokes, new Map([[pages[0]!.strokes[0]!, stroke(9)]])),
      ({ pages }) => pages[0]!.texts.push(note),
      ({ pages }) => replaceRecords(pages[0]!.texts, new Map([[note, { ...note, text: "second" }]])),
      ({ pages }) => pages[0]!.images.push(picture, { ...picture, id: "3" }),
      ({ pages }) => pages[0]!.images.shift(),
      (board) => addPage(board),
      ({ pages }) => pages[1]!.strokes.push(stroke(5)),
      ({ pages }) => {
        pages[1]!.background = "#000000";
        pages[1]!.backgroundImage = "AAAA";
      },
      (board) => deletePage(board, 0),
      ({ pages }) => pages[0]!.strokes.reverse(),
      ({ pages }) => {
        pages[0]!.strokes = [];
      },
    ];
    // Edits change the document in place, so each state has to be a deep copy. The 13 edits give
    // 14 states, the first being the untouched document.
    const states = [structuredClone(document)];
    for (const edit of edits) {
      history.remember(document);
      edit(document);
      states.push(structuredClone(document));
    }
    // The second round undoes steps that redo has put back, so it also covers the past stack as
    // rebuilt by redo.
    for (let round = 0; round < 2; round++) {
      for (const state of states.slice(0, -1).reverse()) {
        expect(history.undo(document)).toBe(true);
        expect(document).toEqual(state);
      }
      expect(history.undo(document)).toBe(false);
      for (const state of states.slice(1)) {
        expect(history.redo(document)).toBe(true);
        expect(document).toEqual(state);
      }
      expect(history.redo(document)).toBe(false);
    }
  });

  it("has no step for what was taken back, and one for what the gesture does then", () => {
    const document = createDocument();
    const history = createHistory();
    // This reference stays live only until an undo succeeds, because undo puts copies of the pages
    // into the document.
    const [page] = document.pages;
    const gesture = {};
    const write = (x: number) => {
      history.remember(document, gesture);
      page!.strokes.push(stroke(x));
    };
    write(1);
    // The stroke is still there, so the step differs from the present and stays. After the pop
    // below both are equal, and the second forget drops the step and the gesture's mark with it.
    history.forget(document);
    page!.strokes.pop();
    history.forget(document);
    expect(history.undo(document)).toBe(false);
    // The same gesture gets a new step here, since its mark went with the dropped one.
    write(2);
    expect([history.undo(document), ink(document)]).toEqual([true, [[]]]);
  });

  it("forgets what was undone once something new is done", () => {
    const document = createDocument();
    const history = createHistory();
    history.remember(document);
    document.pages[0]!.strokes.push(stroke(1));
    history.undo(document);
    // The content equals the present, yet keep takes a step like remember and so empties the redo
    // stack.
    history.keep(copyDocument(document));
    expect(history.redo(document)).toBe(false);
  });

  it("takes one step for a gesture, and another when it goes on after an undo, beside others or in another lesson", () => {
    const document = createDocument();
    const history = createHistory();
    const gesture = {};
    const change = (x: number) => {
      history.remember(document, gesture);
      document.pages[0]!.strokes.push(stroke(x));
    };
    change(1);
    change(2);
    history.undo(document);
    expect(ink(document)).toEqual([[]]);
    // The undo cleared the gesture's mark, so this takes a fresh step and empties the redo stack.
    change(3);
    expect(history.redo(document)).toBe(false);
    history.undo(document);
    expect(ink(document)).toEqual([[]]);
    change(4);
    // A step without a gesture ends the running one: the stack now holds [] and [4], and change(6)
    // adds [4, 5]. Change(7) shares that step, so one undo removes both 6 and 7.
    history.remember(document);
    document.pages[0]!.strokes.push(stroke(5));
    change(6);
    change(7);
    history.undo(document);
    expect(ink(document)).toEqual([[4, 5]]);
    change(8);
    // Clearing also resets the gesture's mark. Otherwise change(9) would take no step, and the
    // undo would leave 9 in place.
    history.clear();
    change(9);
    history.undo(document);
    expect(ink(document)).toEqual([[4, 5, 8]]);
  });

  it("brings back the page that was in view and leaves the sub-board alone", () => {
    const document: BoardDocument = { pageIndex: 1, pages: [createPage(), createPage()] };
    const history = createHistory();
    history.remember(document);
    document.pageIndex = 0;
    // Added after the step was taken. Undo replaces only pageIndex and pages, so it survives.
    document.subBoard = { pageIndex: 0, width: 0, height: 0, pages: [[stroke(1)]] };
    history.undo(document);
    expect(document.pageIndex).toBe(1);
    expect(document.subBoard.pages[0]).toHaveLength(1);
  });
});
