/*
 * Builds small documents, lets the page functions change them in place, and then compares the page
 * index, the pages or the ink. Operations that can be refused report it by returning false. Each
 * test builds its own data, so none depends on another.
 */
import { describe, expect, it } from "vitest";
import type { BoardDocument, Stroke, StrokePoint } from "./document.ts";
import {
  addPage,
  appendPoint,
  createDocument,
  createPage,
  deletePage,
  replaceDocument,
  swapLayout2StrokeHalves,
  turnNext,
  turnPrev,
} from "./pages.ts";

function documentOf(pages: number, pageIndex: number): BoardDocument {
  return { pageIndex, pages: Array.from({ length: pages }, createPage) };
}

function stroke(...xs: number[]): Stroke {
  const points = xs.map((x) => ({ x, y: 10, pressure: 0.5 }));
  return { color: "#ffffff", size: 2, kind: "pen", pointer: "pen", points };
}

describe("pages", () => {
  it("are added up to a hundred", () => {
    const document = documentOf(99, 3);
    expect(addPage(document)).toBe(true);
    expect(addPage(document)).toBe(false);
    expect([document.pages.length, document.pageIndex]).toEqual([100, 99]);
  });

  // The index drops by one if an earlier page goes. If the current page goes, its successor moves
  // into the index, or the index is clamped, here from 4 to 3.
  it.each([
    { current: 4, deleted: 2, shows: 4 },
    { current: 4, deleted: 4, shows: 3 },
    { current: 0, deleted: 0, shows: 1 },
    { current: 1, deleted: 3, shows: 1 },
  ])("deleting $deleted of five while $current is current shows the former $shows", (row) => {
    const document = documentOf(5, row.current);
    // Taken before the deletion shifts the indexes, and compared by identity, since blank pages
    // all have equal contents.
    const expected = document.pages[row.shows];
    expect(deletePage(document, row.deleted)).toBe(true);
    expect(document.pages[document.pageIndex]).toBe(expected);
  });

  it("refuse to be deleted when there is no such page or no other", () => {
    expect(deletePage(documentOf(1, 0), 0)).toBe(false);
    expect(deletePage(documentOf(3, 0), -1)).toBe(false);
    expect(deletePage(documentOf(3, 0), 3)).toBe(false);
  });

  it("turn no further than the ends", () => {
    const document = documentOf(2, 0);
    expect([turnPrev(document), turnNext(document), turnNext(document)]).toEqual([false, true, false]);
    expect(document.pageIndex).toBe(1);
  });
});

it("a replaced document loses the sub-board that the other one lacks", () => {
  const document: BoardDocument = {
    ...createDocument(),
    subBoard: { pageIndex: 0, width: 0, height: 0, pages: [[]] },
  };
  replaceDocument(document, documentOf(2, 1));
  expect(document).toEqual(documentOf(2, 1));
});

it("a point that repeats the last one is dropped", () => {
  const points: StrokePoint[] = [];
  // The distance counts from the last kept point: 5.00005 is nearer to 5 than 0.0001 and is
  // dropped, 5.001 is not.
  for (const x of [5, 5, 5.00005, 5.001]) appendPoint(points, { x, y: 1, pressure: 0.5 });
  expect(points.map(({ x }) => x)).toEqual([5, 5.001]);
});

it("exchanging the halves moves ink that lies in one of them", () => {
  const document = createDocument();
  const signed: Stroke = { ...stroke(100, 200), signClientId: "12345678" };
  // The page width is 0, so the canvas width of 1920 puts the middle at 960. Ink may reach one
  // unit past it: 100 to 961 still counts as left and moves by 960. The stroke from 959 to 961
  // fits both halves, and left is tested first. Crossing, signed and empty strokes stay.
  document.pages[0]!.strokes = [
    stroke(100, 961),
    stroke(959, 1900),
    stroke(900, 1000),
    stroke(959, 961),
    signed,
    stroke(),
  ];
  expect(swapLayout2StrokeHalves(document, 0.5)).toBe(false);
  expect(swapLayout2StrokeHalves(document, 1920)).toBe(true);
  expect(document.pages[0]!.strokes.map(({ points }) => points.map(({ x }) => x))).toEqual([
    [1060, 1921],
    [-1, 940],
    [900, 1000],
    [1919, 1921],
    [100, 200],
    [],
  ]);
});
