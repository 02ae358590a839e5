import { expect, test } from "vitest";
import { screenCrop, windowBounds } from "./geometry.ts";

const box = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });

test.each([
  ["a large display", box(0, 0, 1920, 1080), box(0, 0, 1920, 1040), box(680, 140, 560, 800)],
  [
    "one to the left, with a taskbar",
    box(-1280, 0, 1280, 720),
    box(-1280, 60, 1280, 660),
    box(-920, 60, 560, 620),
  ],
  ["one smaller than the window", box(10, 10, 300, 400), box(10, 10, 300, 400), box(10, 10, 400, 500)],
])("the window's place on %s", (_name, board, workArea, expected) => {
  expect(windowBounds(board, workArea)).toEqual(expected);
});

const second = box(1920, -200, 1280, 720);
const rect = { x: 100, y: 50, w: 200, h: 100 };

test.each([
  ["at scale 1.5", rect, { width: 1920, height: 1080 }, box(150, 75, 300, 150)],
  ["smaller than asked for", rect, { width: 640, height: 360 }, box(50, 25, 100, 50)],
  ["with a region over its edge", { ...rect, x: 1200 }, { width: 1280, height: 720 }, box(1200, 50, 80, 100)],
  ["with a region beside it", { ...rect, x: 5000 }, { width: 1280, height: 720 }, box(1279, 50, 1, 100)],
])("the crop of a second display's picture %s", (_name, region, image, expected) => {
  expect(screenCrop(region, second, { bounds: second }, image)).toEqual(expected);
});
