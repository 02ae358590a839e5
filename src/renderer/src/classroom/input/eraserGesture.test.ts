/*
 * Checks that taking back one eraser's wiping leaves alone what other erasers and writers did. The
 * tests run the real eraser tool and history on a document, and compare the strokes that are left.
 */
import { expect, test } from "vitest";
import type { Stroke } from "../../document/document.ts";
import { createHistory } from "../../document/history.ts";
import { createDocument } from "../../document/pages.ts";
import { createEraserTool } from "../../ink/eraserTool.ts";
import { createEraserGesture, type Eraser } from "./eraserGesture.ts";

const at = (x: number, y: number) => ({ x, y, pressure: 0.5 });
/** From left to right, a point every 10 dip. */
const row = (y: number): Stroke => ({
  ...{ color: "#ffffff", size: 2, kind: "pen", pointer: "pen" },
  points: Array.from({ length: 11 }, (_, index) => at(10 * index, y)),
});
const newEraser = (): Eraser => ({ eraser: createEraserTool(() => 12), path: [] });

test("what a leaning hand has wiped part by part is back, and what others wiped and wrote meanwhile stays so", () => {
  const doc = createDocument();
  const history = createHistory();
  const wipe = createEraserGesture({ doc, history, onChange() {} });
  const [palm, fingertip, other] = [newEraser(), newEraser(), newEraser()];
  /** How many points are left of each row, by its height. */
  const left = () => {
    // Wiping the middle of a row can leave several strokes at one height, so their points are
    // added up.
    const counts: Record<number, number> = {};
    for (const { points } of doc.pages[0]!.strokes)
      counts[points[0]!.y] = (counts[points[0]!.y] ?? 0) + points.length;
    return counts;
  };

  doc.pages[0]!.strokes.push(row(0), row(100));
  wipe.erase(other, [at(100, 0)]);
  history.remember(doc);
  // The added stroke changes the length that the gesture counted, so the next `erase` begins a new
  // gesture, with this row and the earlier wipe in its starting strokes.
  doc.pages[0]!.strokes.push(row(200));
  const before = left();
  wipe.erase(palm, [at(50, 0)]);
  wipe.erase(fingertip, [at(50, 100)]);
  wipe.erase(other, [at(100, 100)]);
  wipe.erase(palm, [at(55, 0)]);
  wipe.giveBack(palm);
  wipe.giveBack(fingertip);
  expect(before[0]).toBeLessThan(11);
  // Only `other` still counts in this gesture. It touched row 100 at x = 100, as it had touched
  // row 0 before, so both rows keep equally many points.
  expect(left()).toEqual({ ...before, 100: before[0] });
  history.undo(doc);
  expect(left()).toEqual(before);
});

test("what is written where an eraser has been stays when a hand that leant elsewhere is taken away", () => {
  const doc = createDocument();
  const wipe = createEraserGesture({ doc, history: createHistory(), onChange() {} });
  const palm = newEraser();

  wipe.erase(newEraser(), [at(50, 0)]);
  // The array now holds 1 stroke where the gesture counted 0, so palm's `erase` starts afresh.
  // Otherwise `giveBack` would start from strokes without this row.
  doc.pages[0]!.strokes.push(row(0));
  wipe.erase(palm, [at(50, 100)]);
  wipe.giveBack(palm);
  expect(doc.pages[0]!.strokes).toEqual([row(0)]);
});
