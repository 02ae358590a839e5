/*
 * Checks what a lasso catches, on pages with strokes, texts and pictures at known places. Most
 * tests hand a finished list of points to `lassoed`; the sampling test first feeds a path through
 * `createLasso`, as pointer input would, to show that the catch doesn't depend on how densely it
 * is reported.
 */
import { expect, it } from "vitest";
import type { PageImage, PageText, Point, Stroke } from "../../document/document.ts";
import { createPage } from "../../document/pages.ts";
import { createLasso, lassoed } from "./selectionLasso.ts";

const line = (from: Point, to: Point, more: Partial<Stroke> = {}): Stroke => ({
  color: "#ffffff",
  size: 4,
  kind: "pen",
  pointer: "pen",
  points: [from, to].map((point) => ({ ...point, pressure: 0.5 })),
  ...more,
});
/**
 * Covers x from 130 to 170 and y from 40 to 60, wholly within `around`.
 */
const box = { centerX: 150, centerY: 50, width: 40, height: 20, angleDegrees: 0, zIndex: 1, aboveInk: false };
const text: PageText = {
  ...box,
  id: "text",
  text: "",
  fontFamily: "",
  fontSize: 28,
  fontBold: false,
  color: "#fff",
};
const image: PageImage = { ...box, id: "image", pngBase64: "" };

const around = [
  { x: 0, y: 0 },
  { x: 200, y: 0 },
  { x: 200, y: 100 },
  { x: 0, y: 100 },
];

/** The path as a device reports it that sends a sample every `gap` dip. */
function drawn(corners: readonly Point[], gap: number): readonly Point[] {
  const lasso = createLasso(corners[0]!);
  for (const [index, to] of corners.slice(1).entries()) {
    // `slice(1)` shifts the entries by one, so the same index in `corners` is the corner before
    // `to`.
    const from = corners[index]!;
    // Rounding up gives at least one step for a side of any length: a side of 200 with a gap of
    // 500 is a single step straight to the corner.
    const steps = Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / gap);
    for (let step = 1; step <= steps; step++) {
      const part = step / steps;
      lasso.add({ x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part });
    }
  }
  return lasso.points;
}

// Samples 0.5 apart are closer than the lasso's own spacing of 2 and get thinned out; with 500
// just the corners arrive. The path stops at the last corner, so the closing side is left to
// `lassoed`.
it.each([0.5, 5, 500])("catches what it encloses with a sample every %d dip", (gap) => {
  const within = line({ x: 50, y: 50 }, { x: 80, y: 50 });
  const beyond = line({ x: 250, y: 50 }, { x: 280, y: 50 });
  const page = { ...createPage(), strokes: [within, beyond] };
  expect(lassoed(page, drawn(around, gap)).items).toEqual([within]);
});

it("takes one kind only: texts before pictures before strokes", () => {
  const strokes = [line({ x: 50, y: 50 }, { x: 80, y: 50 })];
  const page = { ...createPage(), strokes, images: [image], texts: [text] };
  expect(lassoed(page, around)).toEqual({ kind: "texts", items: [text] });
  expect(lassoed({ ...page, texts: [] }, around)).toEqual({ kind: "images", items: [image] });
  expect(lassoed({ ...page, texts: [], images: [] }, around)).toEqual({ kind: "strokes", items: strokes });
});

it("takes the strokes that a flick crosses or grazes, and nothing for a tap", () => {
  const crossed = line({ x: 50, y: 0 }, { x: 50, y: 100 });
  // Runs 2 dip beside the flick at y 50, close enough for the ink's half width to touch it; the
  // next one, 6 dip away, is out of reach.
  const grazed = line({ x: 0, y: 52 }, { x: 90, y: 52 });
  const missed = line({ x: 0, y: 56 }, { x: 90, y: 56 });
  const page = { ...createPage(), strokes: [crossed, grazed, missed] };
  const flick = (length: number) => [
    { x: 40, y: 50 },
    { x: 40 + length, y: 50 },
  ];
  expect(lassoed(page, flick(30)).items).toEqual([crossed, grazed]);
  // One dip short of the minimum length of 20, so it counts as a tap although it crosses a stroke.
  expect(lassoed(page, flick(19)).items).toEqual([]);
});

it("takes the whole shape that a stroke belongs to", () => {
  const side = line({ x: 50, y: 50 }, { x: 80, y: 50 }, { shapeGroupId: "shape" });
  const farSide = line({ x: 500, y: 50 }, { x: 580, y: 50 }, { shapeGroupId: "shape" });
  const other = line({ x: 500, y: 50 }, { x: 580, y: 50 });
  // `farSide` lies outside the lasso and comes in through its group alone. It stands first on the
  // page, so the result shows page order, not the order of catching.
  const page = { ...createPage(), strokes: [farSide, other, side] };
  expect(lassoed(page, around).items).toEqual([farSide, side]);
});
