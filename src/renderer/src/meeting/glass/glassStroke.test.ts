import { expect, test } from "vitest";
import type { Point } from "../../document/document.ts";
import { distSq } from "../../ink/eraserGeometry.ts";
import { streamline } from "./freehandWidth.ts";
import { applySpeedPressure, rebuildGlassStroke } from "./glassStroke.ts";

const way = (count: number, at: (index: number) => [number, number]): Point[] =>
  Array.from({ length: count }, (_, index) => ({ x: at(index)[0], y: at(index)[1] }));
const straight = (count: number, step: number) => way(count, (index) => [index * step, 50]);
const widths = (raw: Point[], pressure = (_index: number) => 0, penWidth = 3) =>
  rebuildGlassStroke(
    raw,
    penWidth,
    raw.map((point, index) => ({ ...point, pressure: pressure(index) })),
  ).map(({ width }) => width!);

test("the first pen width of a stroke counts as one step", () => {
  const [, first, second] = streamline(straight(8, 1), 3);
  expect(first).toEqual({ distance: expect.closeTo(1.725), running: expect.closeTo(3.45) });
  expect(second).toEqual({ distance: expect.closeTo(1.308125, 6), running: expect.closeTo(4.758125, 6) });
});

test("a line is thinner the faster it is written, and ends in a point", () => {
  const [slow, fast] = [widths(straight(300, 1)), widths(straight(21, 15))];
  expect(slow[75]).toBeGreaterThan(4.3);
  expect(Math.max(...slow)).toBeLessThanOrEqual(1.6 * 3);
  expect(fast[75]).toBeCloseTo(0.7 * 3);
  for (const line of [slow, fast]) expect(line.at(-1)).toBeCloseTo(0.02);
  expect(widths(straight(300, 1), () => 0, 0.4)).toEqual(slow);
});

test("while it is written a line has the thickness that it keeps, but no point yet", () => {
  const raw = straight(100, 3);
  const preview = applySpeedPressure(raw, raw, 3);
  expect(preview).toMatchObject(raw);
  expect(6 * preview[50]!.pressure).toBeCloseTo(widths(raw)[75]!, 1);
  expect(preview.at(-1)!.pressure).toBeGreaterThan(0.5);
});

test("the board's pressure counts from a spread of 200 on, and holds while a second contact hides it", () => {
  const raw = straight(101, 15);
  const rising = (spread: number) => (index: number) => 1000 + (spread * index) / 100;
  expect(widths(raw, rising(199))).toEqual(widths(raw));
  const pressed = widths(raw, rising(200));
  expect(pressed[0]! / 6).toBeCloseTo(0.35);
  expect(pressed.at(-30)! / 6).toBeCloseTo(0.25 * 0.35 + 0.75 * 0.8, 1);
  const hidden = widths(raw, (index) => (index > 50 ? 0 : rising(4000)(index)));
  expect(hidden.at(-50)! / 6).toBeCloseTo(0.25 * 0.35 + 0.75 * 0.8, 1);
});

test.each([
  ["loops", way(500, (i) => [0.6 * i + 18 * Math.cos(i / 7), 25 * Math.sin(i / 7)])],
  ["a zigzag", way(200, (i) => [2 * i, 4 * Math.abs((i % 20) - 10)])],
  ["a line that turns back on itself", way(81, (i) => [120 - 3 * Math.abs(i - 40), 0])],
  ["a trembling hand", way(400, (i) => [i / 4 + Math.sin(i * 12.9), Math.sin(i * 78.2)])],
])("the new curve stays with the samples: %s", (_, raw) => {
  const points = rebuildGlassStroke(raw, 3, []);
  const apart = (point: Point, line: readonly Point[]) =>
    Math.sqrt(Math.min(...line.slice(1).map((to, index) => distSq(point, line[index]!, to))));
  expect(Math.max(...raw.map((sample) => apart(sample, points)))).toBeLessThan(2.1);
  expect(Math.max(...points.map((point) => apart(point, raw)))).toBeLessThan(4);
});

test("a full stop keeps the pen's width, however the hand trembles, and a dash ends in a point", () => {
  const tap = (drift: number) =>
    way(60, (i) => [(drift * i) / 60 + 0.1 * Math.sin(i * 78), 0.1 * Math.sin(i * 13)]);
  for (const drift of [0.1, 0.4, 5])
    expect(new Set(widths(tap(drift), (i) => 500 + 20 * i))).toEqual(new Set([3]));
  expect(widths(straight(8, 1)).at(-1)).toBeCloseTo(0.02);
});

test("what makes no line is left as it was drawn", () => {
  expect(widths(straight(1, 1))).toEqual([]);
  expect(widths([...straight(3, 1), { x: Number.NaN, y: 0 }])).toEqual([]);
  expect(widths(straight(3, 0))).toEqual([3, 3, 3]);
});
