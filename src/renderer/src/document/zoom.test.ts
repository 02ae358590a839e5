import { afterEach, expect, it, vi } from "vitest";
import { boardToScreen, boardTransform, boardZoomScale, screenToBoard, setBoardZoom } from "./zoom.ts";

const zoom = { scale: 2, ox: 10, oy: 20, rx: 100, ry: 50, rw: 960, rh: 540 };

afterEach(() => {
  setBoardZoom(undefined);
  vi.unstubAllGlobals();
});

it("maps between the window and a magnified board", () => {
  setBoardZoom(zoom);
  expect(boardToScreen(150, 60)).toEqual({ x: 110, y: 40 });
  expect(screenToBoard(110, 40)).toEqual({ x: 150, y: 60 });
});

it.each([undefined, { ...zoom, scale: 0 }, { ...zoom, scale: -1 }])(
  "without a valid zoom nothing moves",
  (none) => {
    setBoardZoom(none);
    expect([screenToBoard(7, 8), boardToScreen(7, 8)]).toEqual([
      { x: 7, y: 8 },
      { x: 7, y: 8 },
    ]);
    expect(boardTransform()).toEqual({ scale: 1, x: 0, y: 0 });
    expect(boardZoomScale()).toBe(1);
  },
);

it("draws every layer with the same whole pixels of offset", () => {
  vi.stubGlobal("devicePixelRatio", 1.5);
  setBoardZoom(zoom);
  expect(boardTransform()).toEqual({ scale: 3, x: -285, y: -120 });
});
