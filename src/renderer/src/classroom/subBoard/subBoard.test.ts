/*
 * Checks the sub-board's frame arithmetic and its content without any DOM. The frame cases use a
 * window of 1920 by 1080; the content cases run on a fresh document.
 */
import { expect, test } from "vitest";
import type { Stroke } from "../../document/document.ts";
import { createDocument } from "../../document/pages.ts";
import { createSubContent } from "./content.ts";
import { dragFrame, firstFrame } from "./frame.ts";

const area = { w: 1920, h: 1080 };
const box = (x: number, y: number, w: number, h: number) => ({ x, y, w, h });
const stroke: Stroke = { color: "#fff", size: 2, kind: "pen", pointer: "pen", points: [] };

test("the first frame lies in the middle and never outgrows the window", () => {
  // 45% of 1920 by 1080 is 864 by 486, which leaves 528 and 297 at the sides. In the small window
  // the least size of 480 by 360 gives way to the room there is.
  expect(firstFrame(area)).toEqual(box(528, 297, 864, 486));
  expect(firstFrame({ w: 400, h: 300 })).toEqual(box(0, 0, 400, 300));
});

test.each([
  ["move", 5000, -5000, box(1320, 0, 600, 400)],
  ["left", -5000, 5000, box(0, 100, 800, 980)],
  ["left", 500, -500, box(320, 100, 480, 360)],
  ["right", 5000, 10.4, box(200, 100, 1720, 410)],
  ["right", -500, 0, box(200, 100, 480, 400)],
] as const)("the grip %s dragged by %i, %i", (grip, dx, dy, expected) => {
  // With the left grip the right edge stays at 800: pulled far right, the width stops at 480 and x
  // at 320.
  expect(dragFrame(box(200, 100, 600, 400), grip, dx, dy, area)).toEqual(expected);
});

test("a sub-board from a file is mended and never shrinks", () => {
  const doc = createDocument();
  const content = createSubContent(doc, () => area);
  content.board();
  // A page index without a page and a height below the window's: both are mended, while the larger
  // width stays.
  doc.subBoard = { pageIndex: 3, width: 4000, height: 500, pages: [] };
  expect(content.board()).toEqual({ pageIndex: 0, width: 4000, height: 1080, pages: [[]] });
});

test("a gesture is one step, and the last fifty can be undone", () => {
  const content = createSubContent(createDocument(), () => area);
  for (let step = 0; step < 51; step++) {
    const gesture = {};
    content.change([...content.strokes(), stroke], gesture);
    content.change([...content.strokes(), stroke], gesture);
  }
  while (content.canUndo()) content.undo();
  // Each gesture adds two strokes. The 51st step pushes out the empty start, so undoing ends after
  // the first gesture.
  expect(content.strokes()).toHaveLength(2);
  content.redo();
  expect(content.strokes()).toHaveLength(4);
  content.change([], {});
  expect(content.canRedo()).toBe(false);
});

test("pages end at fifty, and an undo goes back to the pages of its step", () => {
  const content = createSubContent(createDocument(), () => area);
  content.change([stroke], {});
  while (content.addPage());
  content.turn(1);
  // The turn past the last page did nothing.
  expect([content.board().pageIndex, content.board().pages.length]).toEqual([49, 50]);
  content.undo();
  // Adding pages makes no step, so the one undo returns to before the stroke, when there was a
  // single page.
  expect(content.board()).toMatchObject({ pageIndex: 0, pages: [[]] });
});
