/*
 * Drives the zoom with a roster, settings and a hand that the tests change in place, and reads the
 * result from the shared zoom state in document/zoom. That state outlives a test, so it is reset
 * after each one. Animation frames are replaced by 16 ms timers, which lets fake time run both the
 * frames and the 3 s pause. A changed roster takes effect when the test calls changed, a changed
 * layout when it calls apply.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { BoardCard } from "../../../../shared/boards.ts";
import { boardZoom, clipToZoom, setBoardZoom } from "../../document/zoom.ts";
import { createHidZoom } from "./hidZoom.ts";

const layer = { style: { clipPath: "" } } as HTMLElement;
clipToZoom(layer);
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("requestAnimationFrame", (paint: () => void) => setTimeout(paint, 16));
  vi.stubGlobal("cancelAnimationFrame", clearTimeout);
});
afterEach(() => {
  vi.unstubAllGlobals();
  setBoardZoom(undefined);
});

function setUp() {
  const board = (deviceIndex: number, position: number) =>
    ({ deviceIndex, position, widthMm: 1600, heightMm: 900 }) as BoardCard;
  const boards = [board(1, 1), board(2, 2), board(3, 0)];
  const settings = { layout2CrossProject: false };
  let changed = () => {};
  const repaint = vi.fn();
  const hand = { busy: false, letGo: vi.fn() };
  const zoom = createHidZoom({
    roster: {
      current: () => ({ seq: 1, found: boards.length, boards }),
      subscribe(listener) {
        changed = listener;
        return () => {};
      },
    },
    canvas: { clientWidth: 1920, clientHeight: 1080 } as HTMLElement,
    settings,
    viewInUse: () => hand.busy,
    // Records the zoom in force at the moment of the call, which shows whether letGo ran before
    // the view changed.
    letGo: () => hand.letGo(boardZoom()),
    changed() {},
    repaint,
  });
  return { boards, settings, zoom, repaint, hand, changed: () => changed() };
}

test("a board's slot fills the window, also with the halves exchanged", () => {
  const { settings, zoom } = setUp();
  expect(zoom.zoomTo(1)).toBe(true);
  // The slot of 960 x 540 grows by 1920 / 960 = 1080 / 540 = 2 and leaves no margin, so ox and oy
  // are 0.
  expect(boardZoom()).toEqual({ scale: 2, ox: 0, oy: 0, rx: 0, ry: 270, rw: 960, rh: 540 });
  expect(layer.style.clipPath).toBe("inset(0px 0px)");
  settings.layout2CrossProject = true;
  zoom.apply();
  expect(boardZoom()).toMatchObject({ rx: 960 });
});

test("the zoom ends with its board's place and never shows a board without one", () => {
  const { boards, zoom, changed } = setUp();
  // Board 3 has position 0 and board 9 is not on the roster.
  expect([zoom.zoomTo(3), zoom.zoomTo(9), zoom.zoomed()]).toEqual([false, false, false]);
  zoom.zoomTo(1);
  boards[0]!.position = 0;
  changed();
  expect([zoom.zoomed(), boardZoom(), layer.style.clipPath]).toEqual([false, undefined, ""]);
});

test("a second press ends the zoom, writing takes it along to another board", () => {
  const { zoom, repaint } = setUp();
  // Writing moves an existing zoom but never starts one.
  zoom.follow(2);
  expect(zoom.zoomed()).toBe(false);
  zoom.toggle(1);
  repaint.mockClear();
  vi.advanceTimersByTime(3000);
  // The second call cancels the frame requested by the first, so the view is painted once.
  for (const board of [2, 2]) zoom.follow(board);
  vi.advanceTimersByTime(16);
  // Board 2 is zoomed by now, so this only renews its time of use and requests no frame.
  zoom.follow(2);
  vi.advanceTimersByTime(16);
  expect(zoom.deviceIndex()).toBe(2);
  expect(repaint).toHaveBeenCalledOnce();
  // While any board is zoomed, a toggle ends the zoom, even when it names another board.
  zoom.toggle(1);
  expect(zoom.zoomed()).toBe(false);
});

test("the zoomed board keeps the view until nobody has written there for 3 s", () => {
  const { zoom } = setUp();
  /** So many times both boards are written on, with a pause after each word on the first one. */
  function writeBoth(words: number, pause: number) {
    for (let word = 0; word < words; word++) {
      zoom.follow(1);
      for (let ms = 0; ms < pause; ms += 100) {
        zoom.follow(2);
        vi.advanceTimersByTime(100);
      }
    }
    return zoom.deviceIndex();
  }
  zoom.zoomTo(1);
  // With 2900 ms between words board 1 is never idle for 3000 ms. With 3200 ms a frame requested
  // at 3000 ms moves the zoom to board 2, whose steady writing then holds it.
  expect([writeBoth(5, 2900), writeBoth(1, 3200), writeBoth(5, 2900)]).toEqual([1, 2, 2]);
  // Who chooses a board begins to write there only then.
  zoom.zoomTo(1);
  zoom.follow(2);
  vi.advanceTimersByTime(16);
  expect(zoom.deviceIndex()).toBe(1);
});

test("the board doesn't move away under a hand at the screen, or the hand has let go of it before", () => {
  const { boards, zoom, hand, changed } = setUp();
  zoom.zoomTo(1);
  const zoomed = boardZoom();
  // Zooming in has already called letGo once.
  hand.letGo.mockClear();
  hand.busy = true;
  vi.advanceTimersByTime(3000);
  zoom.follow(2);
  vi.advanceTimersByTime(16);
  zoom.apply();
  changed();
  // The refitted zoom equals the old one, so neither apply nor the roster change calls letGo.
  expect([zoom.deviceIndex(), hand.letGo.mock.calls]).toEqual([1, []]);
  boards.shift();
  changed();
  expect([boardZoom(), hand.letGo.mock.calls]).toEqual([undefined, [[zoomed]]]);
});

test("other pages are shown whole and the zoom comes back with the writing page", () => {
  const { zoom } = setUp();
  const turn = (page: number) => {
    zoom.sync(page);
    return zoom.deviceIndex();
  };
  zoom.zoomTo(1);
  expect([turn(1), turn(2), turn(0)]).toEqual([undefined, undefined, 1]);
  turn(1);
  // False keeps the zoom that waits for page 0; true, below, drops it.
  zoom.clear(false);
  expect(turn(0)).toBe(1);
  turn(1);
  zoom.clear(true);
  expect(turn(0)).toBeUndefined();
});
