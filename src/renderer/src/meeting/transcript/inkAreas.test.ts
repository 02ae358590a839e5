import { expect, test } from "vitest";
import type { Stroke } from "../../document/document.ts";
import { cropPixels, groupStrokes, pageBounds, signatureGroups, tighten } from "./inkAreas.ts";

/** A diagonal whose ink fills exactly this box. */
const ink = (x: number, y: number, w = 20, h = 20): Stroke => ({
  color: "#000000",
  size: 2,
  kind: "pen",
  pointer: "pen",
  points: [
    { x: x + 1, y: y + 1, pressure: 1, width: 2 },
    { x: x + w - 1, y: y + h - 1, pressure: 1, width: 2 },
  ],
});
const box = (x: number, y: number, w: number, h: number) => ({ x, y, w, h });
const page = box(0, 0, 1000, 1000);
const picture = { width: 2000, height: 1000 };
const snapped = (strokes: Stroke[], ...hints: (typeof page)[]) =>
  tighten(strokes, page, hints, picture).map((found) =>
    Object.values(found).map((part) => Math.round(part * 1000)),
  );

test("strokes within reach of each other form one cluster, and specks none", () => {
  const strokes = [ink(500, 0), ink(0, 0), ink(108, 0), ink(54, 0), ink(163, 0), ink(800, 800, 4, 4)];
  expect(groupStrokes(strokes)).toEqual([box(500, 0, 20, 20), box(0, 0, 128, 20), box(163, 0, 20, 20)]);
  expect(pageBounds(strokes)).toEqual(box(-48, -48, 900, 900));
});

test("figures snap to the nearest ink that no other one shows; without any they stay", () => {
  const hint = box(0.2, 0.3, 0.9, 0.8);
  expect(snapped([ink(0, 0), ink(220, 320)], hint, hint, hint)).toEqual([
    [208, 308, 44, 44],
    [0, 0, 32, 32],
    [200, 300, 700, 500],
  ]);
  expect(snapped([ink(0, 0, 700, 700)], box(0.1, 0.1, 0.2, -1))).toEqual([[100, 100, 200, 0]]);
});

test("a drawing is cut out with all its parts and without what lies beside them, however large it is", () => {
  const parts = [ink(200, 300, 60, 60), ink(400, 320, 60, 60), ink(600, 300, 60, 60)];
  const beside = [ink(200, 460, 400), ink(760, 320), ink(200, 200, 400)];
  const whole = [188, 288, 484, 104];
  expect(snapped([...beside, ...parts], box(0.22, 0.28, 0.41, 0.12))).toEqual([whole]);
  // In pixels.
  expect(snapped([...beside, ...parts], box(440, 280, 820, 120))).toEqual([whole]);
  // The far edges in the place of width and height.
  expect(snapped([...beside, ...parts], box(0.22, 0.28, 0.63, 0.4))).toEqual([whole]);
  expect(snapped([...beside, ...parts], box(440, 280, 1260, 400))).toEqual([whole]);
  // Two figures, the box of the first too wide.
  expect(snapped(parts, box(0.19, 0.3, 0.24, 0.07), box(0.4, 0.31, 0.26, 0.07))).toEqual([
    [188, 288, 84, 84],
    [388, 288, 284, 104],
  ]);
  // The last part touches a line of text.
  const text = Array.from({ length: 12 }, (_, letter) => ink(670 + 25 * letter, 340));
  expect(snapped([...parts, ...text], box(0.2, 0.3, 0.46, 0.08))).toEqual([whole]);
  expect(snapped([ink(50, 0), ink(80, 0), ink(0, 100, 900, 900)], box(0, 0.1, 0.9, 0.9))).toEqual([
    [0, 88, 912, 912],
  ]);
});

test.each([
  [box(0.5, 0, 0.25, 1), box(492, 0, 266, 500)],
  [box(1.2, 0, 0.1, 0.1), undefined],
])("%j of 1000 by 500 pixels is cut as %j", (given, cut) =>
  expect(cropPixels(given, { width: 1000, height: 500 })).toEqual(cut),
);

test.each([
  [20, ["left", "right"]],
  [30, ["right", "left"]],
])("of two signatures whose tops differ by %i the order is %j", (lower, order) => {
  const signed = (signClientId: string, x: number, y: number) => ({ ...ink(x, y), signClientId });
  const groups = signatureGroups([ink(0, 0), signed("right", 400, 0), signed("left", 0, lower)]);
  expect(groups.map((group) => group.map(({ signClientId }) => signClientId).join())).toEqual(order);
});
