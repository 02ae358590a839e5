/*
 * Exercises the selection helpers on small pages built from plain records. The factories return a
 * fresh object on each call, so two strokes with equal contents still differ by identity, which is
 * how the helpers tell strokes apart; texts go by their id. Helpers that change the page do so in
 * place, and these tests then read the page's lists as well as the returned selection.
 */
import { expect, it } from "vitest";
import type { BoardPage, PageText, Stroke } from "../../document/document.ts";
import { createPage } from "../../document/pages.ts";
import { addCopies, areInFront, bringToFront, recolored, type Selected, stillOn } from "./selectionItems.ts";

const stroke = (shapeGroupId?: string): Stroke => ({
  color: "#E53935",
  size: 4,
  kind: "pen",
  pointer: "pen",
  points: [{ x: 10, y: 10, pressure: 0.5 }],
  ...(shapeGroupId ? { shapeGroupId } : {}),
});
const text = (id: string, zIndex: number, aboveInk: boolean): PageText => ({
  id,
  text: id,
  centerX: 100,
  centerY: 100,
  width: 80,
  height: 40,
  angleDegrees: 0,
  zIndex,
  aboveInk,
  fontFamily: "",
  fontSize: 28,
  fontBold: false,
  color: "#FFE53935",
});
const page = (lists: Partial<BoardPage>): BoardPage => ({ ...createPage(), ...lists });

it("follows texts that were replaced and forgets strokes that were cut", () => {
  const edited = { ...text("a", 1, false), text: "edited" };
  const kept = stroke();
  // The second stroke equals `kept` in contents but is another object, and so is the unselected
  // match for the selected `stroke()` below: a comparison by contents would wrongly keep both
  // selected strokes.
  const now = page({ texts: [edited], strokes: [kept, stroke()] });
  expect(stillOn(now, { kind: "texts", items: [text("a", 1, false), text("gone", 1, false)] }).items).toEqual(
    [edited],
  );
  expect(stillOn(now, { kind: "strokes", items: [stroke(), kept] }).items).toEqual([kept]);
});

it("gives the copy of a whole shape a group of its own, and parts of a shape none", () => {
  const strokes = [stroke("whole"), stroke("whole"), stroke("part"), stroke("part"), stroke()];
  const board = page({ strokes: [...strokes] });
  // Picks both strokes of "whole", one of the two of "part", and the ungrouped one.
  const copies = addCopies(board, { kind: "strokes", items: [0, 1, 2, 4].map((index) => strokes[index]!) });
  expect(board.strokes).toEqual([...strokes, ...copies.items]);
  expect(copies).toMatchObject({ items: [{ points: [{ x: 30, y: 30 }] }, {}, {}, {}] });
  // The five originals come first, so the copies start at index 5.
  const groups = board.strokes.slice(5).map(({ shapeGroupId }) => shapeGroupId);
  expect(groups).toEqual([expect.any(String), groups[0], undefined, undefined]);
  expect(groups[0]).not.toBe("whole");
});

it("stacks copies and what comes to the front above the rest", () => {
  const texts = [text("a", 7, false), text("b", 3, true)];
  const selected: Selected = { kind: "texts", items: [texts[0]!] };
  const copied = page({ texts: [...texts] });
  addCopies(copied, selected);
  // The highest zIndex in the list is 7, so the copy gets 8; its center moves by the copy offset
  // of 20, from 100 to 120.
  expect(copied.texts[2]).toMatchObject({ zIndex: 8, aboveInk: false, centerX: 120, centerY: 120 });
  const raised = page({ texts: [...texts] });
  bringToFront(raised, selected);
  // Raising counts from the texts above the ink alone: "b" has 3 there, so "a" goes from 7 down to
  // 4 and still ends up in front.
  expect(raised.texts[0]).toMatchObject({ id: "a", zIndex: 4, aboveInk: true });
});

it("knows strokes that are in front already", () => {
  const [low, high] = [stroke(), stroke()];
  const board = page({ strokes: [low, high] });
  expect(areInFront(board, { kind: "strokes", items: [high] })).toBe(true);
  expect(areInFront(board, { kind: "strokes", items: [low] })).toBe(false);
  bringToFront(board, { kind: "strokes", items: [low] });
  expect(board.strokes).toEqual([high, low]);
  // `low` and `high` have equal contents, so `toEqual` would pass in either order; identity proves
  // the move.
  expect(board.strokes[1]).toBe(low);
});

it("sees that a color is the same, however it is written", () => {
  for (const selected of [
    { kind: "strokes", items: [stroke()] },
    { kind: "texts", items: [text("a", 1, false)] },
  ] satisfies Selected[]) {
    // Strokes here write the color as `#E53935` and texts as `#FFE53935`; both have to match the
    // lowercase form.
    expect(recolored(selected, "#e53935")).toBeUndefined();
    expect(recolored(selected, "#ffffff")?.items).toMatchObject([{ color: "#ffffff" }]);
  }
});
