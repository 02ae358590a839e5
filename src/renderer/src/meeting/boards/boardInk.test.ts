import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { leaningWriter } from "../../../../../test/boards/leaning.ts";
import type { BoardCard, BoardFrame } from "../../../../shared/boards.ts";
import { createDocument, createPage } from "../../document/pages.ts";
import { createLiveInk } from "../../ink/liveInk.ts";
import { createPenTool } from "../../ink/penTool.ts";
import type { BoardView } from "../../ink/view.ts";
import { createBoardRoster } from "../../writingBoards/roster.ts";
import { livePage } from "../paper.ts";
import { createMeetingInk } from "./boardInk.ts";

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("window", {});
  vi.stubGlobal("requestAnimationFrame", (paint: () => void) => setTimeout(paint, 16));
  vi.stubGlobal("cancelAnimationFrame", clearTimeout);
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const [pen, finger, eraser] = [10, 11, 121];

/** Boards of 1000 x 1000 mm that share a canvas of as many dip, with a history page. */
function setUp(paneSide = 1000) {
  const doc = { ...createDocument(), pageIndex: 1, pages: [createPage(), createPage()] };
  const view = new Proxy({}, { get: () => () => {} }) as BoardView;
  const board = { position: 5, widthMm: 1000, heightMm: 1000 } as BoardCard;
  const rect = () => ({ x: 0, y: 0, w: paneSide, h: paneSide });
  const roster = createBoardRoster();
  const state = { ready: true, editing: false, dialog: false, snipping: false, explaining: false };
  const told: string[] = [];
  let send = (_frame: BoardFrame) => {};
  const ink = createMeetingInk({
    api: {
      onBoardsFrame(listener) {
        send = listener;
        return () => {};
      },
      onBoardsHull: () => () => {},
    },
    surface: {
      doc,
      view,
      ink: createLiveInk({ pen: createPenTool(), doc, view, history: { remember() {} } }),
      size: () => ({ width: 1000, height: 1000 }),
      stage: { getBoundingClientRect: () => ({ left: 0, top: 46 }) } as HTMLElement,
    },
    roster,
    layout: {
      find: (deviceIndex) => (state.ready ? { ...board, deviceIndex } : undefined),
      rect,
      letterbox: rect,
    },
    pages: {
      showLive: () => Object.assign(doc, { pageIndex: 1 }),
      turn: (direction) => told.push(`turn ${direction}`),
      ...{ noteInk() {}, closeThumbs() {}, refreshThumbs() {} },
    },
    color: () => "#B71C1C",
    editing: () => state.editing,
    dialogOpen: () => state.dialog,
    fingers: () => ({
      snipping: () => state.snipping,
      explaining: () => state.explaining,
      feed: (_key, _x, y, pressed) => !pressed && told.push(`finger up at ${y}`),
      drop: (key) => told.push(`${key} is gone`),
    }),
    onEraseEnd: (dirty) => told.push(`erased ${dirty}`),
  });

  function touch(contactId: number, size: number, x: number, y: number, pressed = true, deviceIndex = 0) {
    const point = { contactId, pressed, x: x / 1000, y: y / 1000, width: 1, height: size, pressure: 0 };
    send({ deviceIndex, points: [point] });
    vi.advanceTimersByTime(25);
  }
  function drag(contactId: number, size: number, dx: number, dy: number, lifts = true) {
    for (let step = 0; step <= 10; step++)
      touch(contactId, size, 500 + (dx * step) / 10, 500 + (dy * step) / 10);
    if (lifts) touch(contactId, size, 500 + dx, 500 + dy, false);
  }
  return {
    doc,
    ink,
    roster,
    board,
    state,
    told,
    send: (frame: BoardFrame) => send(frame),
    touch,
    drag,
    strokes: () => livePage(doc).strokes,
  };
}

test.each([
  [10, 1, []],
  [11, 0, ["turn 1"]],
  [120, 0, ["turn 1"]],
  [121, 0, ["erased false"]],
])("a contact of %i tenths of a mm", (size, strokes, told) => {
  const page = setUp();
  page.drag(0, size, 0, 200);
  expect([page.strokes().length, page.told]).toEqual([strokes, told]);
});

test.each([
  [240, "turn 1"],
  [241, "erased true"],
])("what lands as a finger and presses until it is %i tenths of a mm wide", (size, told) => {
  const page = setUp();
  page.drag(1, pen, 0, 200);
  vi.advanceTimersByTime(1000);
  for (let y = 500; y <= 700; y += 20) page.touch(0, Math.min(size, 2 * y - 900), 500, y);
  page.touch(0, size, 500, 700, false);
  expect(page.told).toEqual([told]);
});

test("a pen brings the live page back and stays a pen however it grows; a tap leaves a glass dot", () => {
  const { doc, touch, strokes } = setUp();
  doc.pageIndex = 0;
  touch(0, pen, 100, 100);
  touch(0, eraser, 200, 100, false);
  touch(0, pen, 300, 300);
  touch(0, pen, 300, 300, false);
  expect(strokes()).toMatchObject([{ glass: true }, { glass: true, color: "#B71C1C", points: [{ x: 300 }] }]);
  expect(strokes()[0]!.points.at(-1)).toMatchObject({ x: 200 });
  expect(strokes()[0]).not.toHaveProperty("flat");
  expect(doc.pages[0]!.strokes).toEqual([]);
});

test.each([false, true])(
  "a pen that presses as it lands writes, with the explanation open: %s",
  (explaining) => {
    const { state, touch, strokes } = setUp();
    state.explaining = explaining;
    for (const [index, size] of [pen, pen + 2, pen + 2, pen + 2].entries())
      touch(0, size, 100 + 20 * index, 100);
    touch(0, pen, 160, 100, false);
    expect(strokes()).toHaveLength(1);
  },
);

test("somebody writes while another wipes elsewhere on the board", () => {
  const { touch, drag, strokes, told } = setUp();
  touch(0, eraser, 900, 900);
  drag(1, pen, 200, 0);
  touch(0, eraser, 850, 900);
  touch(0, eraser, 850, 900, false);
  expect([strokes().length, told]).toEqual([1, ["erased false"]]);
});

test("somebody wipes one board while another writes on the next", () => {
  const { touch, drag, strokes, told } = setUp();
  touch(0, eraser, 50, 50, true, 1);
  drag(1, pen, 200, 0, false);
  touch(0, eraser, 50, 50, false, 1);
  touch(0, eraser, 50, 50, true, 1);
  touch(1, pen, 700, 500, false);
  touch(0, eraser, 50, 50, false, 1);
  expect([strokes().length, told]).toEqual([1, ["erased false", "erased false"]]);
});

test("a pen brings the live page back as it lands", () => {
  const { doc, touch } = setUp();
  doc.pageIndex = 0;
  touch(0, pen, 500, 500);
  expect(doc.pageIndex).toBe(1);
});

test.each([
  ["dabs", 0],
  ["wipes", 200],
])(
  "a hand that %s on another page brings the live page back, and erases nothing that it didn't see",
  (_, dx) => {
    const { doc, drag, strokes, told } = setUp();
    drag(0, pen, 200, 0);
    vi.advanceTimersByTime(1000);
    doc.pageIndex = 0;
    drag(1, eraser, dx, 0);
    expect([doc.pageIndex, strokes().length, told]).toEqual([1, 1, []]);
    drag(1, eraser, dx, 0);
    expect(told).toEqual(["erased true"]);
  },
);

test("a palm beside the pen stays muted when the page is laid out anew under both", () => {
  const { ink, touch, drag, strokes, told } = setUp();
  drag(1, pen, 200, 0, false);
  touch(0, eraser, 600, 500);
  ink.pause();
  expect(strokes()).toHaveLength(1);
  touch(0, eraser, 600, 500);
  drag(1, pen, 0, 200);
  expect([strokes().length, told]).toEqual([2, []]);
});

test.each([{ dialog: true }, { editing: true }, { snipping: true }])(
  "a hand that rests through %j doesn't erase afterwards, nor turn the page",
  (change) => {
    const { state, touch, drag, strokes, told } = setUp();
    drag(0, pen, 200, 0);
    touch(3, eraser, 600, 500);
    Object.assign(state, change);
    for (const pressed of [true, false]) touch(3, eraser, 600, 500, pressed);
    drag(1, eraser, 10, 0, false);
    drag(2, state.snipping ? eraser : finger, 10, 0, false);
    Object.assign(state, { dialog: false, editing: false, snipping: false });
    drag(1, eraser, 200, 0, false);
    drag(2, finger, 0, 200);
    drag(0, pen, 0, 200);
    expect([strokes().length, told]).toEqual([2, []]);
  },
);

test("a palm that lay beside the pen leaves the page alone that was turned to", () => {
  const { doc, ink, touch, drag, told } = setUp();
  drag(0, pen, 200, 0, false);
  drag(1, eraser, 10, 0, false);
  touch(0, pen, 700, 500, false);
  ink.pause();
  doc.pageIndex = 0;
  drag(1, eraser, 10, 0, false);
  expect([doc.pageIndex, told]).toEqual([0, []]);
});

test("a hand that leaned on the live page wipes nothing there as it slides off another page", () => {
  const { doc, ink, drag, strokes, told } = setUp();
  drag(0, pen, 200, 0);
  drag(1, eraser, 10, 0, false);
  ink.pause();
  doc.pageIndex = 0;
  drag(1, eraser, 200, 0);
  expect([doc.pageIndex, strokes().length, told]).toEqual([0, 1, []]);
});

test("a line that is cut under the pen goes on without a gap, and ends in a point only where the pen lifts", () => {
  const { ink, drag, touch, strokes } = setUp();
  drag(0, pen, 200, 0, false);
  ink.pause();
  for (let x = 720; x <= 900; x += 20) touch(0, pen, x, 500);
  touch(0, pen, 900, 500, false);
  const ends = strokes().map(({ points }) => [points[0]!, points.at(-1)!].map(({ x }) => Math.round(x)));
  expect(ends).toEqual([
    [500, 700],
    [700, 900],
  ]);
  expect(strokes().map(({ points }) => points.at(-1)!.width! > 1)).toEqual([true, false]);
});

test("of a hand and a pen that land together, as when their board is back, the pen writes", () => {
  const { send, drag, touch, strokes, told } = setUp();
  const point = { pressed: true, x: 0.5, y: 0.5, width: 1, pressure: 0 };
  send({
    deviceIndex: 0,
    points: [
      { ...point, contactId: 1, height: eraser },
      { ...point, contactId: 0, height: pen },
    ],
  });
  touch(1, eraser, 600, 500);
  drag(0, pen, 200, 0);
  expect([strokes().length, told]).toEqual([1, []]);
});

test("a pen that lands with the very report in which a felt lifts writes", () => {
  const { send, drag, touch, strokes } = setUp();
  touch(1, eraser, 600, 500);
  const point = { x: 0.5, y: 0.5, width: 1, pressure: 0 };
  send({
    deviceIndex: 0,
    points: [
      { ...point, contactId: 0, height: pen, pressed: true },
      { ...point, contactId: 1, height: eraser, pressed: false },
    ],
  });
  drag(0, pen, 200, 0);
  expect(strokes()).toHaveLength(1);
});

test("a pen that came down while the boards rested writes on afterwards, also beside a palm that came later", () => {
  const { state, touch, drag, strokes, told } = setUp();
  state.dialog = true;
  touch(0, pen, 500, 500);
  state.dialog = false;
  touch(1, eraser, 600, 500);
  drag(0, pen, 200, 0);
  expect([strokes().length, told]).toEqual([1, []]);
});

test("a hand that lies on a board while its cable is loose erases nothing afterwards", () => {
  const { board, roster, drag, told } = setUp();
  roster.current().boards.push({ ...board, deviceIndex: 0, ready: true });
  roster.touch();
  drag(1, eraser, 200, 0);
  expect(told).toEqual([]);
  drag(1, eraser, 200, 0);
  expect(told).toEqual(["erased false"]);
});

test("an eraser leaves signatures whole", () => {
  const { drag, strokes, told } = setUp();
  drag(0, pen, 200, 0);
  const signature = { ...strokes()[0]!, signClientId: "phone-0001" };
  strokes().push(signature);
  drag(0, 400, 200, 0);
  expect([strokes(), told]).toEqual([[signature], ["erased true"]]);
});

test("a swipe is 120 dip up or down, by the first finger, while no pen writes and no hand is beside it", () => {
  const { touch, drag, told } = setUp();
  drag(0, finger, 0, -119);
  drag(0, finger, 200, 150);
  touch(1, pen, 400, 400);
  drag(0, finger, 0, 200);
  touch(1, pen, 400, 400, false);
  touch(2, finger, 10, 10);
  drag(0, finger, 0, 200);
  touch(2, finger, 10, 10, false);
  drag(0, finger, 0, -200, false);
  touch(1, pen, 400, 400);
  touch(0, finger, 500, 300);
  touch(1, pen, 400, 400, false);
  touch(0, finger, 500, 200, false);
  touch(1, pen, 10, 10, true, 1);
  drag(0, finger, 0, -200);
  touch(1, pen, 10, 10, false, 1);
  expect(told).toEqual([]);
  touch(1, eraser, 10, 10);
  drag(0, finger, 0, -120);
  expect(told).toEqual(["turn -1"]);
});

test.each([{ dialog: true }, { ready: false }, { editing: true }, { snipping: true }])(
  "%j ends the stroke under the pen, which stays, and nothing writes on",
  (change) => {
    const { state, roster, drag, strokes } = setUp();
    drag(0, pen, 200, 0, false);
    Object.assign(state, change);
    roster.touch();
    drag(0, pen, 0, 200);
    expect(strokes().map(({ points }) => points.at(-1)!.x)).toEqual([700]);
  },
);

test.each([
  [{ snipping: true }, 0],
  [{ explaining: true }, 1],
  [{ explaining: true, editing: true }, 0],
])("with %j fingers are taken from the pages", (change, written) => {
  const { state, drag, strokes, told } = setUp();
  Object.assign(state, change);
  drag(0, finger, 0, 200);
  drag(0, pen, 0, 300);
  expect([told, strokes().length]).toEqual([["finger up at 746"], written]);
});

test("a finger in the explanation writes nothing, though the board forgets its size for a moment", () => {
  const { state, send, strokes, told } = setUp();
  state.explaining = true;
  for (const [x, size, pressed] of [
    [0.5, finger, true],
    [0.51, 0, true],
    [0.6, finger, true],
    [0.6, 0, false],
  ] as const) {
    const point = { contactId: 0, pressed, x, y: 0.5, width: size, height: size, pressure: 0 };
    send({ deviceIndex: 0, points: [point] });
  }
  expect([strokes(), told]).toEqual([[], ["finger up at 546"]]);
});

test("in a pane that signatures have shortened, a circle goes where the pen wrote", () => {
  const { state, drag, strokes, told } = setUp(800);
  drag(0, pen, 0, 200);
  state.snipping = true;
  drag(0, finger, 0, 200);
  expect(told).toEqual([`finger up at ${46 + strokes()[0]!.points.at(-1)!.y}`]);
});

test("a circle hears that the board under its finger is gone, and nothing else", () => {
  const { ink, roster, state, drag, told } = setUp();
  state.snipping = true;
  drag(0, finger, 0, 200, false);
  ink.pause();
  roster.touch();
  expect(told).toEqual([]);
  state.ready = false;
  roster.touch();
  expect(told).toEqual(["0:0 is gone"]);
});

test("a hand that leans beside the pen costs no ink", () => {
  for (let seed = 1; seed <= 10; seed++) {
    const { send, strokes } = setUp();
    const { lines, reports } = leaningWriter(seed, pen, 400);
    let now = 0;
    for (const { at, points } of reports) {
      vi.advanceTimersByTime(at - now);
      now = at;
      send({ deviceIndex: 0, points });
    }
    const ends = strokes().map(({ points }) => [points[0]!.x, points.at(-1)!.x]);
    const written = lines.map((line) => line.map(({ x }) => expect.closeTo(x * 1000, -1)));
    expect(ends, `with the seed ${seed}`).toEqual(written);
  }
});
