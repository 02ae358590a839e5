/*
 * Presses the numbered keys of the boards' frames against a host that records its calls, then
 * checks those calls and what becomes of the document. A fake window.api catches the listener that
 * createHidShortcuts registers, so the stub has to be in place before setUp runs. The key helper
 * hands a shortcut to that listener and returns the calls it caused, in order. The document and
 * its pages are real, so the tests on clearing and saving also compare strokes and coordinates.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { BoardCard, BoardShortcut } from "../../../../shared/boards.ts";
import type { Stroke } from "../../document/document.ts";
import { createDocument, createPage } from "../../document/pages.ts";
import { createHidShortcuts } from "./hidShortcuts.ts";

let press: (shortcut: BoardShortcut) => void;
let away: boolean;
beforeEach(() => {
  away = false;
  vi.stubGlobal("window", {
    api: {
      onBoardsShortcut(listener: typeof press) {
        press = listener;
      },
    },
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

/**
 * Position 0 means no slot. On this canvas the left board's slot is 960 x 540 at x 0, y 270.
 */
const card = (deviceIndex: number, position: number) =>
  ({ deviceIndex, position, widthMm: 1600, heightMm: 900 }) as BoardCard;

/**
 * The bounds are centred on (x, y), the point that decides which slot a stroke belongs to.
 */
const line = (x: number, y: number): Stroke => ({
  color: "#ffffff",
  size: 4,
  kind: "pen",
  pointer: "pen",
  points: [
    { x: x - 10, y, pressure: 0.5 },
    { x: x + 10, y, pressure: 0.5 },
  ],
});

/** The left and the right board, and one without a place, on a canvas of 1920 x 1080. */
function setUp(pages = 1) {
  const doc = createDocument();
  while (doc.pages.length < pages) doc.pages.push(createPage());
  const called: unknown[][] = [];
  const note =
    (name: string) =>
    (...args: unknown[]) => {
      called.push([name, ...args]);
    };
  createHidShortcuts({
    isAway: () => away,
    resting: () => false,
    roster: {
      current: () => ({ seq: 1, found: 3, boards: [card(1, 1), card(2, 2), card(3, 0)] }),
      subscribe: () => () => {},
    },
    canvas: { clientWidth: 1920, clientHeight: 1080 } as HTMLElement,
    settings: { layout2CrossProject: false },
    ink: { endIndex: note("endIndex") },
    doc,
    history: { remember: note("remember") },
    run: note("run"),
    setPen: note("setPen"),
    refreshed: note("refreshed"),
    collected: note("collected"),
    warnMaxPages: note("warnMaxPages"),
    leaveDesktop: note("leaveDesktop"),
    showWritingPage: note("showWritingPage"),
    zoomTo: note("zoomTo"),
    toggleZoom: note("toggleZoom"),
    clearZoom: note("clearZoom"),
    aiShortcut: note("aiShortcut"),
    toggleLock: note("toggleLock"),
  });
  const key = (action: number, deviceIndex = 1) => {
    // The same array is emptied and returned at every press, so a result kept past the next press
    // must be copied.
    called.length = 0;
    press({ deviceIndex, action });
    return called;
  };
  return { doc, key };
}

test("each key does its part", () => {
  const { doc, key } = setUp(2);
  const effects = [2, 4, 5, 6, 7, 8, 9, 10, 11, 14, 15].map((action) => [...key(action)]);
  expect(effects).toEqual([
    [["run", "desktop"]],
    [["setPen", "#ffffff"]],
    [["setPen", "#e53935"]],
    [["setPen", "#1e88e5"]],
    [["run", "prevPage"]],
    [["run", "nextPage"]],
    [["aiShortcut"]],
    [["run", "share"]],
    [["run", "record"]],
    [["toggleLock"]],
    [],
  ]);
  expect(key(0)).toEqual([["leaveDesktop"], ["toggleZoom", 1]]);
  doc.pageIndex = 1;
  expect(key(12, 2)).toEqual([["leaveDesktop"], ["showWritingPage"], ["zoomTo", 2]]);
  expect(key(13)).toEqual([["leaveDesktop"], ["showWritingPage"], ["clearZoom"]]);
  // Device 9 is not on the roster, so the key is dropped before its action is looked up.
  expect(key(5, 9)).toEqual([]);
  away = true;
  expect([7, 8, 9].flatMap((action) => [...key(action)])).toEqual([]);
});

test("clearing a board's slot takes its ink off the first page in one step", () => {
  const { doc, key } = setUp(3);
  const [left, right] = [line(300, 500), line(1500, 500)];
  doc.pages[0]!.strokes = [left, right];
  doc.pageIndex = 2;
  // Without a slot the action returns before it even ends the ink.
  expect(key(1, 3)).toEqual([]);
  expect(key(1)).toEqual([["endIndex", 1], ["remember", doc], ["refreshed"]]);
  expect(doc.pages[0]!.strokes).toEqual([right]);
  // Live ink is ended before the strokes are examined; with nothing left to remove, no history
  // step is made.
  expect(key(1)).toEqual([["endIndex", 1]]);
});

test("saving a board's slot makes a page of it behind the page shown, as large as the canvas", () => {
  const { doc, key } = setUp(3);
  doc.pages[0]!.strokes = [line(480, 540), line(1500, 500)];
  doc.pageIndex = 1;
  const rect = { x: 0, y: 270, w: 960, h: 540 };
  const calls = key(3);
  const page = doc.pages[2]!;
  // The first two calls, endIndex and remember, are skipped here.
  expect(calls.slice(2)).toEqual([["refreshed"], ["collected", 2, page, rect]]);
  expect(page).toMatchObject({ width: 1920, height: 1080, strokes: [{ size: 4 }] });
  // The slot is enlarged by min(1920 / 960, 1080 / 540) = 2: x 470 and 490 become 940 and 980, y
  // becomes (540 - 270) * 2 = 540.
  expect(page.strokes[0]!.points.map(({ x, y }) => [x, y])).toEqual([
    [940, 540],
    [980, 540],
  ]);
  expect(doc).toMatchObject({ pageIndex: 1, pages: { length: 4 } });
  expect(doc.pages[0]!.strokes).toHaveLength(2);
});

test("the keys leave a first page that is out of view as it was written on another display", () => {
  const { doc, key } = setUp(2);
  // Fitted from 960 x 540 to the canvas, the middles double to (480, 540), inside the left slot,
  // and (1500, 500), outside it.
  const [left, right] = [line(240, 270), line(750, 250)];
  const written = { ...createPage(), width: 960, height: 540 };
  doc.pages[0] = { ...written, strokes: [left, right] };
  doc.pageIndex = 1;
  key(3);
  expect(doc.pages[2]!.strokes[0]!.points.map(({ x, y }) => [x, y])).toEqual([
    [920, 540],
    [1000, 540],
  ]);
  key(1);
  // Only the copy used for the comparison is fitted; the page keeps its size and the remaining
  // stroke its own coordinates.
  expect(doc.pages[0]).toEqual({ ...written, strokes: [right] });
});

test("a full document takes no further page", () => {
  const { doc, key } = setUp(100);
  // An empty slot ends the action before the page limit is checked, so there is no warning.
  expect(key(3)).toEqual([["endIndex", 1]]);
  doc.pages[0]!.strokes = [line(480, 540)];
  expect(key(3)).toEqual([["endIndex", 1], ["warnMaxPages"]]);
  expect(doc.pages).toHaveLength(100);
});
