/*
 * Checks when the writing boards get a fresh first page and when they take back the one they left.
 * Each test calls keep with true while boards have a place and with false once they have none, on
 * a real document with a mocked history.
 */
import { expect, test, vi } from "vitest";
import type { Stroke } from "../../document/document.ts";
import { createDocument, createPage } from "../../document/pages.ts";
import { showPage } from "../../ink/pageFit.ts";
import { createWritingPage } from "./writingPage.ts";

const stroke: Stroke = { color: "#ffffff", size: 4, kind: "pen", pointer: "mouse", points: [] };

function setUp() {
  const doc = createDocument();
  const remember = vi.fn();
  const nothing = () => {};
  const keep = createWritingPage({
    doc,
    history: { remember },
    paint: nothing,
    updateLabel: nothing,
  });
  return { doc, remember, keep };
}

test("a blank first page is used as it is, work on it moves back and stays in sight", () => {
  const blank = setUp();
  blank.keep(true);
  expect(blank.doc.pages).toHaveLength(1);

  const { doc, remember, keep } = setUp();
  const worked = doc.pages[0]!;
  worked.strokes.push(stroke);
  keep(true);
  // The repeated call finds the page already in use, so no second page is added and remember stays
  // at one call.
  keep(true);
  expect(doc).toEqual({ pageIndex: 1, pages: [createPage(), worked] });
  expect(remember).toHaveBeenCalledOnce();
});

test("boards that come back go on with their page unless others wrote there", () => {
  const { doc, keep } = setUp();
  keep(true);
  Object.assign(doc.pages[0]!, { width: 1920, height: 1080, strokes: [stroke] });
  // Leaving notes a signature of the page, which is compared when boards come back.
  keep(false);
  // Their computer may have been on another display meanwhile.
  showPage(doc.pages[0]!, { width: 1366, height: 768 });
  keep(true);
  expect(doc.pages).toHaveLength(1);
  keep(false);
  // A second stroke changes the signature, so the page counts as someone's work and moves back.
  doc.pages[0]!.strokes.push(stroke);
  keep(true);
  expect(doc.pages).toHaveLength(2);
});

test("a full document gets its writing page as soon as there is room", () => {
  const { doc, keep } = setUp();
  doc.pages[0]!.strokes.push(stroke);
  while (doc.pages.length < 100) doc.pages.push(createPage());
  // At the page limit nothing is marked as in use, so the next call with true tries again.
  keep(true);
  expect(doc.pages).toHaveLength(100);
  doc.pages.pop();
  keep(true);
  expect(doc).toMatchObject({ pageIndex: 1, pages: { length: 100 } });
});
