import { expect, it } from "vitest";
import { flightColumns, stripCount } from "./pageCollect.ts";

const page = { x: 0, y: 0, w: 800, h: 400 };
const thumbnail = { x: 900, y: 100, w: 200, h: 100 };

it("starts on the page, ends on the thumbnail, and bends between", () => {
  const edges = (progress: number) => {
    const columns = flightColumns(page, thumbnail, progress, 4, 1);
    return [columns[0], columns[4]];
  };
  expect(edges(0)).toEqual([
    { x: 0, top: 0, bottom: 400 },
    { x: 800, top: 0, bottom: 400 },
  ]);
  expect(edges(1)).toEqual([
    { x: 900, top: 100, bottom: 200 },
    { x: 1100, top: 100, bottom: 200 },
  ]);
  const middle = flightColumns(page, { ...page, x: 1000 }, 0.5, 4, 1)[2];
  expect(middle?.top).toBeCloseTo(0.22 * 400);
  expect(middle?.bottom).toBeCloseTo(0.78 * 400);
});

it.each([
  { to: thumbnail, ahead: "right" },
  { to: { ...thumbnail, x: -900 }, ahead: "left" },
])("leads with its $ahead edge", ({ to, ahead }) => {
  const columns = flightColumns(page, to, 0.2, 24, 2);
  const left = columns[0]!;
  const right = columns[24]!;
  expect(right.top > left.top ? "right" : "left").toBe(ahead);
});

it("cuts a picture into 24 to 120 strips", () => {
  expect([100, 480, 960, 4000].map(stripCount)).toEqual([24, 60, 120, 120]);
});
