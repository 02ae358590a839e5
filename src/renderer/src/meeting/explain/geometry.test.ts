import { expect, test } from "vitest";
import { at } from "../../document/vector.ts";
import { captureBounds, cardBounds, pathReady } from "./geometry.ts";

const room = { w: 1920, h: 1080 };

test("a tap is no circle, and a circle is captured only as far as the window goes", () => {
  expect([27, 28].map((x) => pathReady([at(0, 0), at(10, 0), at(x, 0)]))).toEqual([false, true]);
  expect(pathReady([at(0, 0), at(500, 0)])).toBe(false);
  expect(captureBounds([at(3, 900), at(100, 1200)], room)).toEqual({ x: 0, y: 892, w: 108, h: 188 });
  expect(captureBounds([at(1925, 0), at(2000, 50)], room)).toBeUndefined();
});

test("the card keeps clear of the bars, and has a least size", () => {
  expect(cardBounds(room, 46)).toEqual({ x: 301, y: 62, w: 1318, h: 1002 });
  expect(cardBounds(room, 0, 1000)).toMatchObject({ y: 72, h: 912 });
  expect(cardBounds({ w: 700, h: 200 }, 46)).toEqual({ x: 230, y: 62, w: 240, h: 200 });
});
