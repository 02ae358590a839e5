import { afterEach, expect, test } from "vitest";
import type { Stroke } from "../document/document.ts";
import { setBoardZoom } from "../document/zoom.ts";
import { inkWidth, meetingPenWidth, paintedInkWidth } from "./width.ts";

const pen: Stroke = { color: "#000000", size: 2, kind: "pen", pointer: "pen", points: [] };

afterEach(() => setBoardZoom(undefined));

test.each<[string, Partial<Stroke>, number, number | undefined, number]>([
  ["thin pen", { size: 2 }, 0.5, undefined, 2.4],
  ["middle pen", { size: 4 }, 1, undefined, 9.6],
  ["thick pen", { size: 6 }, 0.5, undefined, 7.2],
  ["unknown level", { size: 5 }, 1, undefined, 4.8],
  ["too much pressure", { size: 2 }, 1.4, undefined, 4.8],
  ["negative pressure", { size: 2 }, -1, undefined, 0],
  ["nib width", { baseWidth: 3 }, 0.5, undefined, 3],
  ["the point's own width", { baseWidth: 3 }, 0.5, 7, 7],
  ["thin highlighter", { kind: "highlighter", size: 13 }, 0.1, undefined, 12],
  ["middle highlighter", { kind: "highlighter", size: 15 }, 1, undefined, 16],
  ["thick highlighter", { kind: "highlighter", size: 40 }, 1, undefined, 20],
  ["broken highlighter", { kind: "highlighter", size: Number.NaN }, 1, undefined, 12],
])("the width of ink: %s", (_name, stroke, pressure, width, expected) => {
  const point = { x: 0, y: 0, pressure, ...(width !== undefined && { width }) };
  expect(inkWidth({ ...pen, ...stroke }, point)).toBeCloseTo(expected, 6);
});

test("zoomed ink keeps its thickness on the screen, stored ink does not change", () => {
  const point = { x: 0, y: 0, pressure: 0.5 };
  setBoardZoom({ scale: 2, ox: 0, oy: 0, rx: 0, ry: 0, rw: 10, rh: 10 });
  expect(paintedInkWidth(pen, point)).toBeCloseTo(1.2, 6);
  expect(inkWidth(pen, point)).toBeCloseTo(2.4, 6);
});

test("the meeting pen follows the canvas within bounds", () => {
  const widths = [
    [1920, 1080],
    [3840, 2160],
    [1280, 720],
    [800, 600],
    [7680, 4320],
    [0, 1080],
  ].map(([width, height]) => meetingPenWidth(width!, height!));
  expect(widths.map((width) => Math.round(width * 100) / 100)).toEqual([3, 6, 2, 1.5, 9, 3]);
});
