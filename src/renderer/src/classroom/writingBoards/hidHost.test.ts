import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { leaningWriter } from "../../../../../test/boards/leaning.ts";
import { seededNumbers } from "../../../../../test/support/seeded.ts";
import type { BoardCard, BoardFrame, BoardPoint, EraserHull } from "../../../../shared/boards.ts";
import { clamp } from "../../../../shared/clamp.ts";
import type { StrokePoint } from "../../document/document.ts";
import { createHistory } from "../../document/history.ts";
import { createDocument, createPage } from "../../document/pages.ts";
import { createLiveInk } from "../../ink/liveInk.ts";
import { refitPages } from "../../ink/pageFit.ts";
import { createPenTool } from "../../ink/penTool.ts";
import { createHidHost } from "./hidHost.ts";

let sendFrame: (frame: BoardFrame) => void;
let sendHull: (hull: EraserHull) => void;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("requestAnimationFrame", (paint: () => void) => setTimeout(paint, 16));
  vi.stubGlobal("cancelAnimationFrame", clearTimeout);
  vi.stubGlobal("window", {
    api: {
      onBoardsFrame(listener: typeof sendFrame) {
        sendFrame = (frame) => {
          vi.advanceTimersByTime(reportMs);
          listener(frame);
        };
      },
      onBoardsHull(listener: typeof sendHull) {
        sendHull = listener;
      },
    },
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const reportMs = 1;
const pen = 30;
const felt = 600;

/** Boards of 1600 x 900 mm at positions 1 and 2 on a canvas of 1920 x 1080: 0.6 dip for each mm. */
function setUp() {
  const doc = createDocument();
  doc.pages.push(createPage(), createPage());
  const history = createHistory();
  const card = (deviceIndex: number, position: number) =>
    ({ deviceIndex, position, ready: true, widthMm: 1600, heightMm: 900 }) as BoardCard;
  const roster = { seq: 1, found: 2, boards: [card(1, 1), card(2, 2)] };
  const settings = { eraserThreshold: 200, subBoardSinglePoint: false, layout2CrossProject: false };
  const view = { paintDry() {}, clearInk() {}, showHidEraser: vi.fn(), syncPen() {}, drawCommitted() {} };
  const ink = createLiveInk({ pen: createPenTool(), history, doc, view });
  const snip = { on: false, feed: vi.fn(), drop: vi.fn() };
  const zoom: { board?: number } = {};
  const carried = new Set<unknown>();
  let rosterChanged = () => {};
  const canvas = {
    clientWidth: 1920,
    clientHeight: 1080,
    classList: { contains: () => false },
    getBoundingClientRect: () => ({ left: 10, top: 20 }),
  };
  const host = createHidHost({
    roster: {
      current: () => roster,
      subscribe(listener) {
        rosterChanged = listener;
        return () => {};
      },
    },
    canvas: canvas as unknown as HTMLElement,
    settings,
    ink,
    doc,
    history,
    view,
    penColor: () => "#ffffff",
    penSize: () => 4,
    catchUp() {},
    writingPage: () => doc.pageIndex === 0,
    showWritingPage() {
      ink.clear();
      doc.pageIndex = 0;
    },
    followZoom(deviceIndex) {
      zoom.board = deviceIndex;
    },
    spares: (stroke) => carried.has(stroke),
    aiSnip: { takes: () => snip.on, feed: snip.feed, drop: snip.drop },
  });

  // The boards have been there for a while.
  vi.advanceTimersByTime(1000);

  const point = (contactId: number, x: number, y: number, size: number, pressed: boolean): BoardPoint => ({
    contactId,
    pressed,
    x,
    y,
    width: size,
    height: size,
    pressure: 0,
  });
  const touch = (deviceIndex: number, contactId: number, x: number, size = pen) =>
    sendFrame({ deviceIndex, points: [point(contactId, x, 0.5, size, true)] });
  const lift = (deviceIndex: number, contactId: number, x: number) =>
    sendFrame({ deviceIndex, points: [point(contactId, x, 0.5, pen, false)] });
  const draw = (deviceIndex: number, contactId: number, from: number, to: number, size = pen) => {
    for (let step = 0; step <= 50; step++) {
      touch(deviceIndex, contactId, from + ((to - from) * step) / 50, size);
    }
  };
  const write = (deviceIndex: number, contactId: number, from: number, to: number, size = pen) => {
    draw(deviceIndex, contactId, from, to, size);
    lift(deviceIndex, contactId, to);
  };
  /** From where to where each stroke of the first page runs, to 10 dip. */
  const strokes = () =>
    doc.pages[0]!.strokes.map(({ points }) =>
      [points[0]!.x, points.at(-1)!.x].map((x) => Math.round(x / 10) * 10),
    );
  const changeRoster = () => rosterChanged();
  return {
    doc,
    history,
    canvas,
    host,
    roster,
    changeRoster,
    settings,
    view,
    ink,
    snip,
    zoom,
    carried,
    point,
    touch,
    lift,
    draw,
    write,
    strokes,
  };
}

describe("writing", () => {
  test("a pen that has just landed when the page is turned writes on when the first page is back", () => {
    const { doc, ink, touch, draw, write, strokes } = setUp();
    touch(1, 0, 0.1);
    doc.pageIndex = 1;
    draw(1, 0, 0.101, 0.2);
    doc.pageIndex = 0;
    write(1, 0, 0.2, 0.3);
    expect([strokes(), ink.any()]).toEqual([[[100, 290]], false]);
  });

  test("boards write into their slots, on the first page whatever page is shown", () => {
    const { doc, write, strokes } = setUp();
    write(1, 0, 0.5, 0.6);
    expect(doc.pages[0]!.strokes[0]).toMatchObject({ color: "#ffffff", size: 4, kind: "pen" });
    expect(doc.pages[0]!.strokes[0]!.points[0]).toMatchObject({ x: 480, y: 540, pressure: 0.5 });
    doc.pageIndex = 2;
    write(2, 0, 0.5, 0.6);
    expect(doc.pageIndex).toBe(0);
    expect(strokes()).toEqual([
      [480, 580],
      [1440, 1540],
    ]);
  });

  test("a contact that the user turned the page under goes on when the page comes back", () => {
    const { doc, ink, draw, write, strokes } = setUp();
    draw(1, 0, 0.1, 0.2);
    ink.clear();
    doc.pageIndex = 2;
    draw(1, 0, 0.2, 0.3);
    doc.pageIndex = 0;
    write(1, 0, 0.3, 0.4);
    expect(strokes()).toEqual([[290, 380]]);
  });

  test.each([
    ["the page is turned", 100, ({ doc }: ReturnType<typeof setUp>) => Object.assign(doc, { pageIndex: 2 })],
    ["the page is turned", felt, ({ doc }: ReturnType<typeof setUp>) => Object.assign(doc, { pageIndex: 2 })],
    ["a capture begins", 100, ({ snip }: ReturnType<typeof setUp>) => Object.assign(snip, { on: true })],
  ])(
    "what lies on the board when %s, %i tenths of a mm thick, means nothing there as it lifts",
    (_, size, act) => {
      const page = setUp();
      page.write(1, 0, 0.1, 0.9);
      page.touch(1, 1, 0.5, size);
      act(page);
      const { pageIndex } = page.doc;
      page.draw(1, 1, 0.5, 0.55, size);
      page.lift(1, 1, 0.55);
      expect(page.doc.pageIndex).toBe(pageIndex);
      expect(page.strokes()).toEqual([[100, 860]]);
      expect(page.snip.feed).not.toHaveBeenCalled();
    },
  );

  test.each([
    ["both write", 80, 4],
    ["wipe nothing that they didn't see", felt, 2],
  ])("two who begin at once on another page bring the first one back and %s", (_, size, count) => {
    const { doc, write, touch, lift, strokes } = setUp();
    for (const board of [1, 2]) write(board, 0, 0.4, 0.41);
    doc.pageIndex = 2;
    for (let x = 0.3; x < 0.5; x += 0.01) {
      for (const board of [1, 2]) touch(board, 1, x, size);
      vi.advanceTimersByTime(20);
    }
    for (const board of [1, 2]) lift(board, 1, 0.5);
    expect([doc.pageIndex, strokes().length]).toEqual([0, count]);
  });

  test("a pen whose lift was never reported brings no page back long afterwards", () => {
    const { doc, host, touch } = setUp();
    doc.pageIndex = 2;
    touch(1, 0, 0.5);
    vi.advanceTimersByTime(5000);
    host.setLocked(true);
    expect(doc.pageIndex).toBe(2);
  });

  test("a stroke is whole when its board is pulled, falls silent, is locked or moved to another slot", () => {
    const { host, roster, changeRoster, touch, draw, lift, strokes } = setUp();
    const [board] = roster.boards as [BoardCard, BoardCard];
    draw(1, 0, 0.1, 0.2);
    host.setLocked(true);
    touch(1, 0, 0.9);
    host.setLocked(false);
    lift(1, 0, 0.9);
    draw(1, 0, 0.1, 0.2);
    board.ready = null;
    changeRoster();
    board.ready = true;
    changeRoster();
    draw(1, 0, 0.8, 0.9);
    board.position = 2;
    changeRoster();
    lift(1, 0, 0.2);
    draw(1, 0, 0.1, 0.2);
    roster.boards.shift();
    changeRoster();
    expect(strokes()).toEqual([
      [100, 190],
      [100, 190],
      [770, 860],
      [1060, 1150],
    ]);
  });

  test("with one pen for each board, the newest contact writes and a mere touch leaves nothing", () => {
    const { settings, touch, draw, lift, strokes, point } = setUp();
    settings.subBoardSinglePoint = true;
    const both = (first: number, second: number) =>
      sendFrame({
        deviceIndex: 1,
        points: [point(0, first, 0.5, pen, true), point(1, second, 0.5, pen, true)],
      });
    draw(1, 0, 0.1, 0.2);
    for (let step = 0; step <= 50; step++) both(0.2, 0.5 + step / 500);
    lift(1, 1, 0.6);
    expect(strokes()).toEqual([
      [100, 190],
      [480, 580],
    ]);
    lift(1, 0, 0.2);
    touch(1, 0, 0.8);
    both(0.8, 0.5);
    expect(strokes()).toHaveLength(2);
  });
});

test.each([0, 1])(
  "with one pen for each board, a finger that came %i reports before the pen leaves the line to it",
  (reports) => {
    const { settings, touch, lift, strokes, point } = setUp();
    settings.subBoardSinglePoint = true;
    for (let count = 0; count < reports; count++) touch(1, 0, 0.35, 100);
    for (let x = 0.3; x < 0.401; x += 0.002) {
      sendFrame({
        deviceIndex: 1,
        points: [point(0, x + 0.05, 0.6, 100, true), point(1, x, 0.5, pen, true)],
      });
    }
    lift(1, 1, 0.4);
    lift(1, 0, 0.45);
    expect(strokes()).toEqual([[290, 380]]);
  },
);

test("the ink of a fingertip that lands like a pen beside the wiping palm is seen at once, and leaves no trace", () => {
  const { history, doc, ink, write, point, strokes } = setUp();
  write(1, 0, 0.1, 0.9);
  const flatHand = (ms: number, fingertip: number) => {
    const [x, pressed] = [0.3 + ms / 2000, ms < 400];
    const points = [point(1, x, 0.4, fingertip, pressed), point(2, x, 0.5, felt, pressed)];
    sendFrame({ deviceIndex: 1, points });
  };
  vi.advanceTimersByTime(1000);
  flatHand(0, pen);
  expect(ink.has("1:1")).toBe(true);
  for (let ms = 10; ms <= 400; ms += 10) {
    vi.advanceTimersByTime(10);
    flatHand(ms, 100);
    if (ms === 20) expect(ink.has("1:1")).toBe(false);
  }
  expect(strokes()).toHaveLength(2);
  history.undo(doc);
  expect(strokes()).toEqual([[100, 860]]);
});

test("with one pen for each board, of a finger and a pen that land together far apart the pen writes", () => {
  const { settings, point, strokes } = setUp();
  settings.subBoardSinglePoint = true;
  for (let step = 0; step <= 50; step++) {
    const [x, pressed] = [0.3 + step / 500, step < 50];
    sendFrame({
      deviceIndex: 1,
      points: [point(0, x + 0.4, 0.5, 100, pressed), point(1, x, 0.5, pen, pressed)],
    });
  }
  expect(strokes()).toEqual([[290, 380]]);
});

test("with one pen for each board, a short line stays though a finger takes the pen that landed right after it", () => {
  const { settings, point, strokes } = setUp();
  settings.subBoardSinglePoint = true;
  for (let ms = 0; ms <= 150; ms += 10) {
    const [way, pressed] = [ms / 10_000, ms < 150];
    const points = [point(0, 0.3 + way, 0.5, pen, pressed)];
    if (ms >= 30) points.push(point(1, 0.4 + way, 0.5, 150, pressed));
    sendFrame({ deviceIndex: 1, points });
    vi.advanceTimersByTime(10);
  }
  expect(strokes()).toHaveLength(2);
});

test("with one pen for each board, a fingertip that lands like a pen right after the pen doesn't end its line", () => {
  const { settings, point, strokes } = setUp();
  settings.subBoardSinglePoint = true;
  for (let ms = 0; ms <= 200; ms += 10) {
    const [x, pressed] = [0.3 + ms / 2000, ms < 200];
    const points = [point(0, x, 0.5, pen, pressed)];
    if (ms >= 20) points.push(point(1, x + 0.04, 0.6, Math.min(120, 2 * ms), pressed));
    sendFrame({ deviceIndex: 1, points });
    vi.advanceTimersByTime(10);
  }
  expect(strokes()).toEqual([[290, 380]]);
});

test("the little finger that slides along under a fine pen draws no line of its own", () => {
  const { point, strokes } = setUp();
  for (let step = 0; step <= 50; step++) {
    const x = 0.3 + step / 500;
    sendFrame({ deviceIndex: 1, points: [point(0, x, 0.5, pen, true), point(1, x + 0.02, 0.54, 100, true)] });
    vi.advanceTimersByTime(10);
  }
  sendFrame({ deviceIndex: 1, points: [point(0, 0.4, 0.5, pen, false), point(1, 0.42, 0.54, 100, false)] });
  expect(strokes()).toEqual([[290, 380]]);
});

describe("erasing", () => {
  const onlyFelt = (contactId: number, x: number): EraserHull => ({
    deviceIndex: 1,
    contactId,
    pressed: true,
    vertices: [
      { x: x - 0.02, y: 0.45 },
      { x: x + 0.02, y: 0.45 },
      { x: x + 0.02, y: 0.55 },
      { x: x - 0.02, y: 0.55 },
    ],
  });

  test("without an outline the reported size erases after 20 ms, and one undo brings everything back", () => {
    const { doc, history, write, touch, lift, strokes } = setUp();
    write(1, 0, 0.1, 0.9);
    for (const x of [0.3, 0.32]) touch(1, 1, x, felt);
    vi.advanceTimersByTime(16);
    expect(strokes()).toEqual([[100, 860]]);
    vi.advanceTimersByTime(40);
    expect(strokes()).toHaveLength(2);
    touch(1, 1, 0.5, felt);
    touch(1, 1, 0.7, felt);
    lift(1, 1, 0.7);
    const [left, right] = strokes();
    expect(left![1]).toBeLessThanOrEqual(270);
    expect(right![0]).toBeGreaterThanOrEqual(690);
    expect(strokes()).toHaveLength(2);
    expect(history.undo(doc)).toBe(true);
    expect(strokes()).toEqual([[100, 860]]);
  });

  test("a felt that slides off its board leaves the ink on the next one alone", () => {
    const { write, draw, strokes } = setUp();
    write(1, 0, 0.8, 0.995);
    const before = strokes();
    draw(2, 1, 0.1, 0, felt);
    vi.advanceTimersByTime(50);
    expect(strokes()).toEqual(before);
  });

  test("an undo takes back the last wipe alone, though a hand rests on the next board and somebody writes there", () => {
    const { doc, history, write, draw, touch, lift, strokes } = setUp();
    write(1, 0, 0.1, 0.9);
    touch(2, 0, 0.9, felt);
    for (const x of [0.3, 0.5, 0.7]) {
      draw(1, 1, x, x, felt);
      lift(1, 1, x);
      vi.advanceTimersByTime(250);
    }
    expect(strokes()).toHaveLength(4);
    history.undo(doc);
    expect(strokes()).toHaveLength(3);
    lift(2, 0, 0.9);
    vi.advanceTimersByTime(250);
    draw(1, 1, 0.18, 0.2, felt);
    vi.advanceTimersByTime(50);
    write(2, 0, 0.1, 0.2);
    draw(1, 1, 0.7, 0.8, felt);
    lift(1, 1, 0.8);
    history.undo(doc);
    expect(strokes()).toHaveLength(5);
  });

  test.each([
    ["just before its touch", 0, 0],
    ["long before it wipes", 1, 1000],
  ])("an outline that comes %s gives the eraser its shape", (_, touches, restMs) => {
    const { write, draw, lift, strokes, view } = setUp();
    write(1, 0, 0.1, 0.9);
    if (touches) draw(1, 1, 0.5, 0.5, felt);
    sendHull(onlyFelt(1, 0.5));
    vi.advanceTimersByTime(restMs);
    draw(1, 1, 0.5, 0.52, felt);
    vi.advanceTimersByTime(16);
    expect(strokes()).toHaveLength(2);
    expect(view.showHidEraser.mock.lastCall).toMatchObject([{ kind: "rect" }]);
    sendHull({ deviceIndex: 1, contactId: 1, pressed: false, vertices: [] });
    view.showHidEraser.mockClear();
    vi.advanceTimersByTime(16);
    expect(view.showHidEraser).not.toHaveBeenCalled();
    lift(1, 1, 0.5);
  });

  test("the outline of a hand that came to rest beside a pen gives the next one no shape", () => {
    const { write, touch, draw, lift, strokes } = setUp();
    const wipe = () => {
      draw(1, 1, 0.5, 0.52, 300);
      lift(1, 1, 0.52);
      return strokes();
    };
    write(1, 0, 0.1, 0.9);
    touch(1, 1, 0.5, 300);
    sendHull(onlyFelt(1, 0.5));
    write(1, 0, 0.45, 0.46);
    sendHull({ deviceIndex: 1, contactId: 1, pressed: false, vertices: [] });
    lift(1, 1, 0.5);
    vi.advanceTimersByTime(1000);
    expect(wipe()).toContainEqual([510, 860]);
  });

  test("a small contact right after the eraser still erases, without making the next one erase too", () => {
    const { write, touch, lift, strokes } = setUp();
    const eraseAt = (x: number, size: number) => {
      touch(1, 1, x, size);
      lift(1, 1, x);
    };
    write(1, 0, 0.1, 0.9);
    eraseAt(0.3, felt);
    vi.advanceTimersByTime(150);
    eraseAt(0.6, pen);
    expect(strokes()).toHaveLength(3);
    vi.advanceTimersByTime(100);
    write(1, 1, 0.92, 0.98);
    expect(strokes().at(-1)).toEqual([880, 940]);
  });

  test("a word that is begun as soon as a leaning hand lifts is written", () => {
    const { draw, lift, write, strokes } = setUp();
    draw(1, 0, 0.5, 0.505, 400);
    lift(1, 0, 0.505);
    write(1, 0, 0.1, 0.3);
    expect(strokes()).toEqual([[100, 290]]);
  });

  test("whoever dabs at one spot leaves no dots there, though a finger comes down first now and then", () => {
    const { touch, lift, strokes } = setUp();
    for (const size of [felt, 120, felt, felt, pen]) {
      touch(1, 0, 0.5, size);
      vi.advanceTimersByTime(60);
      lift(1, 0, 0.5);
      vi.advanceTimersByTime(100);
    }
    expect(strokes()).toEqual([]);
  });

  test("a hand that lay still for seconds, of which the board told nothing, rests in all its parts", () => {
    const { point, write, strokes } = setUp();
    const hands = (...places: number[]) =>
      sendFrame({
        deviceIndex: 1,
        points: places.map((x, id) => point(id + 1, x, 0.5, 400 - 100 * id, true)),
      });
    sendFrame({ deviceIndex: 1, points: [point(0, 0.1, 0.5, pen, true), point(1, 0.35, 0.5, 400, true)] });
    write(1, 0, 0.1, 0.3);
    vi.advanceTimersByTime(5000);
    hands(0.35, 0.2);
    expect(strokes()).toEqual([[100, 290]]);
    vi.advanceTimersByTime(5000);
    hands(0.35, 0.25);
    expect(strokes()).toEqual([[100, 290]]);
  });

  test("a hand beside a pen does nothing until it lifts", () => {
    const { settings, point, draw, write, strokes } = setUp();
    for (const subBoardSinglePoint of [false, true]) {
      settings.subBoardSinglePoint = subBoardSinglePoint;
      write(1, 1, 0.1, 0.3);
      draw(1, 1, 0.1, 0.2);
      write(1, 2, 0.1, 0.3, felt);
      write(1, 1, 0.2, 0.3);
      const together = (x: number, pressed = true) =>
        sendFrame({
          deviceIndex: 1,
          points: [point(0, 0.2, 0.5, felt, pressed), point(1, x, 0.5, pen, pressed)],
        });
      for (let x = 0.1; x < 0.3; x += 0.005) together(x);
      together(0.3, false);
    }
    expect(strokes()).toEqual(Array(6).fill([100, 290]));
  });

  test("somebody wipes one board while others write and wipe on the next, and right afterwards", () => {
    const { view, write, draw, lift, strokes } = setUp();
    write(1, 0, 0.1, 0.9);
    draw(2, 0, 0.1, 0.2);
    draw(1, 1, 0.4, 0.6, felt);
    write(2, 1, 0.3, 0.4);
    lift(1, 1, 0.6);
    write(2, 1, 0.5, 0.6);
    lift(2, 0, 0.2);
    expect(strokes().map(([from]) => from)).toEqual([100, 600, 1250, 1440, 1060]);
    draw(1, 1, 0.48, 0.5, felt);
    draw(2, 1, 0.48, 0.5, felt);
    view.showHidEraser.mockClear();
    vi.advanceTimersByTime(16);
    expect(view.showHidEraser.mock.calls.map(([{ x }]) => x)).toEqual([480, 1440]);
  });
});

test("a touch that names its board writes nothing, not even after the question, while an earlier pen goes on", () => {
  const { host, touch, draw, lift, write, strokes } = setUp();
  const done = vi.fn();
  draw(1, 0, 0.1, 0.2);
  host.armDetect(done);
  draw(1, 0, 0.2, 0.3);
  vi.advanceTimersByTime(260);
  touch(2, 0, 0.5);
  expect(done.mock.calls).toEqual([[2]]);
  touch(2, 0, 0.6);
  touch(2, 0, 0.7);
  lift(2, 0, 0.7);
  write(1, 0, 0.3, 0.4);
  write(2, 0, 0.5, 0.6);
  expect(strokes()).toEqual([
    [100, 190],
    [290, 380],
    [1440, 1540],
  ]);
});

test("a capture gets the contacts that come after it, in window coordinates, while others finish their stroke", () => {
  const { snip, draw, touch, lift, write, strokes } = setUp();
  draw(1, 3, 0.1, 0.2);
  snip.on = true;
  write(1, 3, 0.2, 0.3);
  expect(strokes()).toEqual([[100, 290]]);
  touch(2, 3, 0.5);
  lift(2, 3, 0.5);
  expect(strokes()).toHaveLength(1);
  expect(snip.feed.mock.calls).toEqual([
    [2 * 256 + 3, 1450, 560, true],
    [2 * 256 + 3, 1450, 560, false],
  ]);
});

test("a pen that lands during a capture writes when that is over, and a hand erases nothing", () => {
  const { snip, write, draw, lift, strokes } = setUp();
  write(1, 0, 0.1, 0.9);
  snip.on = true;
  draw(1, 0, 0.1, 0.3);
  draw(2, 1, 0.4, 0.5, felt);
  draw(1, 2, 0.4, 0.5, felt);
  snip.on = false;
  draw(1, 2, 0.5, 0.6, felt);
  write(1, 0, 0.3, 0.4);
  draw(2, 1, 0.5, 0.6, felt);
  lift(1, 2, 0.6);
  expect(strokes()).toEqual([
    [100, 860],
    [290, 380],
  ]);
});

test("with one pen for each board, a capture leaves the pen to whoever was writing", () => {
  const { settings, snip, touch, point, strokes } = setUp();
  settings.subBoardSinglePoint = true;
  touch(1, 1, 0.9);
  const write = (from: number, to: number) => {
    for (let x = from; x <= to; x += 0.002) {
      sendFrame({ deviceIndex: 1, points: [point(0, x, 0.5, pen, true), point(1, 0.9, 0.5, pen, true)] });
    }
  };
  write(0.1, 0.2);
  snip.on = true;
  write(0.2, 0.3);
  snip.on = false;
  write(0.3, 0.4);
  touch(1, 0, 0.4);
  sendFrame({ deviceIndex: 1, points: [point(0, 0.4, 0.5, pen, false)] });
  expect(strokes()).toEqual([[100, 380]]);
});

test.each([
  ["is pulled", 1],
  ["moves to another slot", 0],
])("a capture hears when the board that draws its box %s", (_, dropped) => {
  const { roster, changeRoster, snip, draw, strokes } = setUp();
  snip.on = true;
  draw(1, 3, 0.1, 0.2);
  if (dropped) roster.boards.shift();
  else roster.boards[0]!.position = 2;
  changeRoster();
  expect(snip.drop.mock.calls).toEqual(dropped ? [[256 + 3]] : []);
  snip.on = false;
  draw(1, 3, 0.2, 0.3);
  expect(strokes()).toEqual([]);
});

test("a hand that lies on the board while its cable is loose erases nothing afterwards", () => {
  const { roster, changeRoster, draw, lift, write, strokes } = setUp();
  write(1, 0, 0.1, 0.9);
  const boards = roster.boards.splice(0);
  changeRoster();
  roster.boards.push(...boards);
  changeRoster();
  draw(1, 1, 0.5, 0.5, felt);
  vi.advanceTimersByTime(1000);
  draw(1, 1, 0.5, 0.6, felt);
  lift(1, 1, 0.6);
  expect(strokes()).toHaveLength(1);
  write(1, 1, 0.5, 0.6, felt);
  expect(strokes()).toHaveLength(2);
});

test("a hand that leans on the board while it is locked erases nothing afterwards", () => {
  const { host, write, draw, strokes } = setUp();
  write(1, 0, 0.1, 0.9);
  host.setLocked(true);
  draw(1, 1, 0.4, 0.5, felt);
  host.setLocked(false);
  draw(1, 1, 0.5, 0.6, felt);
  vi.advanceTimersByTime(40);
  expect(strokes()).toEqual([[100, 860]]);
});

test("an eraser that moved on while another page was shown leaves what lies between", () => {
  const { doc, touch, draw, write, strokes } = setUp();
  write(1, 0, 0.1, 0.9);
  draw(1, 1, 0.18, 0.2, felt);
  vi.advanceTimersByTime(40);
  doc.pageIndex = 2;
  touch(1, 1, 0.5, felt);
  touch(1, 1, 0.7, felt);
  doc.pageIndex = 0;
  touch(1, 1, 0.8, felt);
  vi.advanceTimersByTime(40);
  expect(strokes()).toHaveLength(3);
});

test("the zoom hears who writes, who wipes and who draws a box, and not of a hand that leans", () => {
  const { zoom, snip, touch, draw, write } = setUp();
  write(1, 0, 0.2, 0.3);
  touch(2, 0, 0.2, felt);
  expect(zoom.board).toBe(1);
  draw(2, 0, 0.2, 0.4, felt);
  expect(zoom.board).toBe(2);
  snip.on = true;
  draw(1, 1, 0.2, 0.4);
  expect(zoom.board).toBe(1);
});

test("an eraser leaves the strokes alone that a hand is carrying away", () => {
  const { doc, carried, write, strokes } = setUp();
  write(1, 0, 0.2, 0.4);
  const before = strokes();
  carried.add(doc.pages[0]!.strokes[0]);
  write(1, 0, 0.1, 0.5, felt);
  expect(strokes()).toEqual(before);
});

test("on a display of another size pens write on, and erasers wipe nothing between their old and new places", () => {
  const { doc, canvas, host, touch, draw, lift, write, strokes } = setUp();
  function changeDisplay(width: number, height: number) {
    const page = { ...doc.pages[0]!, width: canvas.clientWidth, height: canvas.clientHeight };
    Object.assign(canvas, { clientWidth: width, clientHeight: height });
    host.rescale({ x: width / page.width, y: height / page.height });
    doc.pages = refitPages([page], { width, height });
  }
  write(1, 0, 0.1, 0.9);
  vi.advanceTimersByTime(1000);
  touch(1, 1, 0.8, felt);
  vi.advanceTimersByTime(40);
  touch(1, 1, 0.8, felt);
  changeDisplay(960, 540);
  touch(1, 1, 0.8, felt);
  vi.advanceTimersByTime(40);
  lift(1, 1, 0.8);
  vi.advanceTimersByTime(1000);
  draw(2, 0, 0.2, 0.3);
  // With other proportions the boards lie elsewhere in their halves.
  changeDisplay(1920, 1200);
  draw(2, 0, 0.3, 0.4);
  lift(2, 0, 0.4);
  expect(strokes()).toEqual([
    [100, 740],
    [790, 860],
    [1150, 1340],
  ]);
  expect(new Set(doc.pages[0]!.strokes.at(-1)!.points.map(({ y }) => Math.round(y)))).toEqual(new Set([600]));
});

/** Pens, felts and hands that come and go on one board for some seconds, each report with its time. */
function bustle(seed: number, deviceIndex: number) {
  const random = seededNumbers(seed);
  const busy = [0, 0, 0];
  return Array.from({ length: 40 }, (_, turn) => {
    const start = turn * 100 + random.below(100);
    const contactId = random.below(busy.length);
    if (busy[contactId]! > start) return [];
    const size = random.pick([pen, pen, pen, 250, felt]);
    const [x, y, dx, dy] = [80, 80, 20, 20].map((limit) => random.below(limit)) as [
      number,
      number,
      number,
      number,
    ];
    const reports = 2 + random.below(60);
    busy[contactId] = start + 5 * reports;
    return Array.from({ length: reports }, (_, count) => ({
      at: start + 5 * count,
      deviceIndex,
      contactId,
      x: clamp((x + 10 + ((dx - 10) * count) / 10) / 100, 0, 1),
      y: clamp((y + 10 + ((dy - 10) * count) / 10) / 100, 0, 1),
      size,
      pressed: count < reports - 1,
    }));
  }).flat();
}

test("whatever goes on at the next board, the ink on this one is the same", () => {
  const reach = 12;
  /** Erasers cut once a frame, and where the frames fall differently a point more or less is left. */
  const crumbs = 2;
  let written = 0;
  for (let seed = 1; seed <= 20; seed++) {
    const [alone, together] = [[bustle(seed, 1)], [bustle(seed, 1), bustle(seed + 100, 2)]].map((boards) => {
      const { doc, point } = setUp();
      let now = 0;
      for (const { at, deviceIndex, contactId, x, y, size, pressed } of boards
        .flat()
        .sort((a, b) => a.at - b.at)) {
        vi.advanceTimersByTime(at - now);
        now = at;
        sendFrame({ deviceIndex, points: [point(contactId, x, y, size, pressed)] });
      }
      return doc.pages[0]!.strokes.flatMap(({ points }) => points).filter((at) => at.x < 960);
    }) as [StrokePoint[], StrokePoint[]];
    const missing = (ink: StrokePoint[], other: StrokePoint[]) =>
      ink.filter((at) => !other.some(({ x, y }) => Math.hypot(x - at.x, y - at.y) < reach));
    for (const fault of [missing(alone, together), missing(together, alone)]) {
      expect(fault.length, `with the seed ${seed}`).toBeLessThanOrEqual(crumbs);
    }
    written += alone.length;
  }
  expect(written).toBeGreaterThan(1000);
});

describe.each([false, true])("with one pen at a time: %s", (single) => {
  test("a hand that leans beside the pen costs no ink", () => {
    for (let seed = 1; seed <= 10; seed++) {
      const { doc, settings } = setUp();
      settings.subBoardSinglePoint = single;
      const { lines, reports } = leaningWriter(seed, pen, 400);
      let now = 0;
      for (const { at, points } of reports) {
        vi.advanceTimersByTime(at - now);
        now = at;
        sendFrame({ deviceIndex: 1, points });
      }
      const ends = doc.pages[0]!.strokes.map(({ points }) => [points[0]!.x, points.at(-1)!.x]);
      const written = lines.map((line) => line.map(({ x }) => expect.closeTo(x * 960, -1)));
      expect(ends, `with the seed ${seed}`).toEqual(written);
    }
  });

  test("the fingers of a hand that wipes write nothing, also after a pause", () => {
    const { settings, point, touch, write, strokes } = setUp();
    settings.subBoardSinglePoint = single;
    write(1, 0, 0.1, 0.9);
    touch(1, 0, 0.3, felt);
    const wipe = (x: number, pressed = true) => {
      const fingers = [1, 2].map((id) => point(id, x + 0.05, 0.5 + id / 20, 120, pressed));
      sendFrame({ deviceIndex: 1, points: [point(0, x, 0.5, felt, pressed), ...fingers] });
      vi.advanceTimersByTime(5);
    };
    for (let x = 0.3; x < 0.5; x += 0.005) wipe(x);
    vi.advanceTimersByTime(500);
    for (let x = 0.5; x < 0.7; x += 0.005) wipe(x);
    wipe(0.7, false);
    expect(strokes()).toEqual([
      [100, expect.any(Number)],
      [expect.any(Number), 860],
    ]);
  });

  test("a felt that stops for a moment wipes on, though somebody else touches the board with a pen", () => {
    const { settings, touch, draw, write, strokes } = setUp();
    settings.subBoardSinglePoint = single;
    write(1, 0, 0.1, 0.9);
    draw(1, 0, 0.3, 0.5, felt);
    for (let step = 0; step < 10; step++) {
      touch(1, 1, 0.05);
      touch(1, 0, 0.5, felt);
      vi.advanceTimersByTime(5);
    }
    draw(1, 0, 0.5, 0.7, felt);
    vi.advanceTimersByTime(20);
    expect(strokes()).toEqual([
      [100, 270],
      [700, 860],
    ]);
  });

  test("a felt wipes between two lines of somebody whose hand rests elsewhere on the board", () => {
    const { settings, touch, write, strokes } = setUp();
    settings.subBoardSinglePoint = single;
    write(1, 0, 0.4, 0.9);
    touch(1, 0, 0.05);
    touch(1, 1, 0.1, 400);
    write(1, 0, 0.05, 0.06);
    write(1, 2, 0.5, 0.8, felt);
    expect(strokes()).toEqual([
      [380, 450],
      [790, 860],
      [50, 60],
    ]);
  });

  test("a felt whose lift was never reported silences neither the pens of its board nor the next felt", () => {
    const { settings, touch, draw, write, strokes } = setUp();
    settings.subBoardSinglePoint = single;
    draw(1, 0, 0.8, 0.9, felt);
    touch(1, 1, 0.1);
    vi.advanceTimersByTime(20);
    write(1, 1, 0.1, 0.3);
    vi.advanceTimersByTime(1000);
    write(1, 1, 0.4, 0.6);
    vi.advanceTimersByTime(1000);
    write(1, 2, 0.3, 0.7, felt);
    expect(strokes()).toEqual([[100, expect.any(Number)]]);
  });
});
