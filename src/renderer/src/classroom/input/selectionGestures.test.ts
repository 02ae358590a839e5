/*
 * Builds small selections of strokes, texts and pictures, and checks the frames, grips and gesture
 * outcomes worked out for them. A selection is framed first, since a resize needs both the frame
 * and a press on one of its corners. The gesture is then called with pointer positions, and the
 * selection it would produce is read from the outcome. Turning keeps state between calls, so its
 * pointer positions have to come in order.
 */
import { expect, it } from "vitest";
import type { PageImage, PageText, Point, Stroke } from "../../document/document.ts";
import { boxCorners } from "../../document/rotatedBox.ts";
import { frameAround, gripAt } from "./selectionFrame.ts";
import { type Gesture, resizing, turning } from "./selectionGestures.ts";
import type { Selected } from "./selectionItems.ts";

const image = (centerX: number, angleDegrees = 0): PageImage => ({
  id: String(centerX),
  centerX,
  centerY: 100,
  width: 100,
  height: 60,
  angleDegrees,
  zIndex: 1,
  aboveInk: false,
  pngBase64: "",
});
const stroke: Stroke = {
  color: "#ffffff",
  size: 4,
  kind: "pen",
  pointer: "pen",
  points: [
    { x: 100, y: 100, pressure: 0.5 },
    { x: 300, y: 200, pressure: 0.5 },
  ],
};
const dot = { ...stroke, points: [{ x: 100, y: 100, pressure: 0.5 }] };
const look = { fontFamily: "", fontSize: 28, fontBold: false, color: "#ffffff" };

/** Drags the bottom right handle by an offset. */
function drag(selected: Selected, dx: number, dy: number) {
  // The press lies exactly on the corner, so the offset is the whole change. A gesture that
  // changes nothing answers undefined, which leaves every field but `before` undefined.
  const frame = frameAround(selected)!;
  const press = frame.corners.br;
  const outcome = resizing(selected, frame, "br", press)({ x: press.x + dx, y: press.y + dy });
  return {
    before: frame,
    after: outcome?.frame,
    items: outcome?.selected().items,
    settled: outcome?.settled?.().items,
  };
}

const rounded = ({ x, y }: Point) => [Math.round(x), Math.round(y)];

it("frames a short stroke with room for the hand", () => {
  // The ink is narrower than the least side of 40, so each side is 40 plus two margins of 10,
  // centred on 100: from 70 to 130.
  expect(frameAround({ kind: "strokes", items: [dot] })?.box).toEqual({ x: 70, y: 70, w: 60, h: 60 });
});

it("turns the handles of a picture with it", () => {
  const turned: Selected = { kind: "images", items: [image(100, 90)] };
  const frame = frameAround(turned)!;
  expect(rounded(frame.corners.tl)).toEqual([130, 50]);
  // The top edge's middle lies 30 from the pivot, and the handle 28 beyond it: 100 + 30 + 28 =
  // 158.
  expect(rounded(frame.rotation!.handle)).toEqual([158, 100]);
  // The point is 18 from the handle, between the reach of 14 without a finger and 22 with one.
  expect(gripAt(turned, frame, { x: 158, y: 118 }, false)).toBeUndefined();
  expect(gripAt(turned, frame, { x: 158, y: 118 }, true)).toBe("rotation");
});

it.each<[string, Selected, number, number]>([
  ["text", { kind: "texts", items: [{ ...image(100), ...look, width: 60, height: 38, text: "12" }] }, 18, 11],
  ["turned picture", { kind: "images", items: [{ ...image(100, 45), height: 30 }] }, 30, 30],
  ["dot", { kind: "strokes", items: [dot] }, 16, 16],
])("leaves room to hold a small %s between its corners", (_, selected, dx, dy) => {
  const frame = frameAround(selected)!;
  const { tl, br } = frame.corners;
  const beside = (from: Point) => gripAt(selected, frame, { x: from.x + dx, y: from.y + dy }, true);
  // The inward limit decides here: the text's shorter side of 38 gives a reach of 11.4, while its
  // corner is about 14.4 away. A plain finger reach of 22 would grab the corner.
  expect(beside({ x: (tl.x + br.x) / 2, y: (tl.y + br.y) / 2 })).toBe("inside");
  expect(beside(br)).toBe(Math.hypot(dx, dy) > 22 ? undefined : "br");
});

it.each([
  [220, 0],
  [0, 60],
  [-1000, -1000],
])("stretches strokes by %d, %d from the corner that stays", (dx, dy) => {
  const { before, after, items } = drag({ kind: "strokes", items: [stroke] }, dx, dy);
  expect(after!.corners.tl.x).toBeCloseTo(before.corners.tl.x);
  expect(after!.corners.tl.y).toBeCloseTo(before.corners.tl.y);
  const [changed] = items as Stroke[];
  // The frame shown while dragging is worked out without making new strokes, so it must match the
  // frame of the strokes made afterwards.
  expect(frameAround({ kind: "strokes", items: [changed!] })!.box.x).toBeCloseTo(after!.box.x);
  const [from, to] = changed!.points;
  // The scale comes from the whole box, margins included, but applies to the 200 between the
  // points. Far inward it stops at 0.05, which leaves 10.
  expect(to!.x - from!.x).toBeCloseTo(200 * Math.max(0.05, 1 + dx / before.box.w));
  expect(to!.y - from!.y).toBeCloseTo(100 * Math.max(0.05, 1 + dy / before.box.h));
});

it.each([0, 30])("holds the corner of a picture turned by %d degrees, also at its least size", (angle) => {
  const picture = image(100, angle);
  const { items } = drag({ kind: "images", items: [picture] }, -500, -500);
  const [small] = items as PageImage[];
  expect(small).toMatchObject({ width: 24, height: 24, angleDegrees: angle });
  // The top left corner is opposite the dragged one and must stay put even where the size is
  // limited.
  expect(rounded(boxCorners(small!)[0])).toEqual(rounded(boxCorners(picture)[0]));
});

it("keeps the proportions of several pictures", () => {
  const { items } = drag({ kind: "images", items: [image(100), image(300)] }, 300, 60);
  // The box is 300 by 60, so the drag doubles both sides. About the anchor at x 50, the centres
  // 100 and 300 move to 150 and 550.
  expect(items).toMatchObject([
    { width: 200, height: 120, centerX: 150 },
    { width: 200, height: 120, centerX: 550 },
  ]);
});

it("leaves no line of several texts below its box", () => {
  const { pngBase64: _, ...place } = image(100);
  const list: PageText = { ...place, ...look, text: "a\nb\nc" };
  const { settled } = drag({ kind: "texts", items: [list, { ...list, centerY: 300 }] }, 100, 260);
  // A height of 60 is already less than three lines at size 28, so scaling in proportion would
  // still be too low; settling has to raise the box.
  for (const { height, fontSize } of settled as PageText[]) expect(height).toBeGreaterThan(3 * fontSize);
});

it("adds up full turns", () => {
  const around = (degrees: number): Point => {
    const angle = (degrees * Math.PI) / 180;
    return { x: 100 + 50 * Math.sin(angle), y: 100 - 50 * Math.cos(angle) };
  };
  const gesture = turning([image(100)], { x: 100, y: 100 }, around(0));
  let outcome: ReturnType<Gesture>;
  // Each step must stay under half a turn, because the gesture takes the shorter way around. A
  // single jump to 370 would count as 10.
  for (let degrees = 10; degrees <= 370; degrees += 10) outcome = gesture(around(degrees));
  expect(outcome?.selected().items).toMatchObject([{ angleDegrees: expect.closeTo(370) }]);
});
