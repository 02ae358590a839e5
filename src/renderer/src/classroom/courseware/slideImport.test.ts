/*
 * Runs addSlides on a small document with a history of its own and a made-up PDF whose slides are
 * strings such as "s1". A Story says what goes on meanwhile; run plays it from inside render and
 * report, and hands back the document, the history and the answer. The tables then compare
 * outlines, where "p1 [p2+]" is two pages with the second in view and one stroke on it.
 */
import { expect, test } from "vitest";
import { newTextColor } from "../../document/color.ts";
import type { BoardDocument, PageImage, PageText, Stroke } from "../../document/document.ts";
import { createHistory } from "../../document/history.ts";
import { createPage, currentPage } from "../../document/pages.ts";
import { addSlides } from "./slideImport.ts";

const named = (backgroundImage: string) => ({ ...createPage(), backgroundImage });
/** The pages by their pictures, with a plus for each stroke; the one in view in brackets. */
const outline = ({ pages, pageIndex }: BoardDocument) =>
  pages
    .map(({ backgroundImage = "-", strokes }) => backgroundImage + "+".repeat(strokes.length))
    .map((page, at) => (at === pageIndex ? `[${page}]` : page))
    .join(" ");

interface Story {
  replace?: boolean;
  keepWritingPage?: boolean;
  pages?: number;
  slides?: number;
  /**
   * The slide of this number never arrives, and the signal is aborted soon after its turn is
   * reported.
   */
  cancelAt?: number;
  /**
   * Rendering the slide of this number rejects; run turns the failure of addSlides into the answer
   * "failed".
   */
  failAt?: number;
  /** While the second slide is rendered, somebody writes on a board, saves that as a page and presses undo. */
  boards?: boolean;
  /** Arrive on the page in view while the slide of that number is rendered. */
  picture?: PageImage;
  text?: PageText;
  arrivesAt?: number;
  /** A board's key has turned to that page before. */
  turnedTo?: number;
}

const stroke: Stroke = { color: "#ffffff", size: 2, kind: "pen", pointer: "pen", points: [] };

/**
 * Starts with page 2 in view, so a story needs at least two pages.
 */
async function run({ replace = false, keepWritingPage = false, pages = 2, slides = 3, ...story }: Story) {
  const doc: BoardDocument = {
    pageIndex: 1,
    pages: Array.from({ length: pages }, (_, at) => named(`p${at + 1}`)),
  };
  // On a page of the board texts have another colour than on slides.
  if (story.text) delete currentPage(doc).backgroundImage;
  const history = createHistory();
  // Remembered before the stroke, which gives one step from before the import. Rows that end in
  // "p1 [p2]" show that this step is still there afterwards.
  history.remember(doc);
  currentPage(doc).strokes.push(stroke);
  const cancelling = new AbortController();
  async function render(number: number) {
    // Cancel doesn't wait for a slide that takes long.
    if (number === story.cancelAt) return new Promise<string>(() => {});
    if (number === story.failAt) throw new Error("broken");
    // The renders of slides 1 and 2 start together, before any slide is on the board. So the page
    // in view has changed when "s1" comes, and the import has to leave it there until the end. The
    // rows still contain "saved", so the undo pressed here must take nothing back while the import
    // runs.
    if (story.boards && number === 2) {
      doc.pageIndex = 0;
      history.remember(doc);
      currentPage(doc).strokes.push(stroke);
      history.remember(doc);
      doc.pages.splice(1, 0, named("saved"));
      history.undo(doc);
      // If this doesn't hold, the render rejects and the row gets "failed" in place of its count.
      expect(outline(history.settled(doc))).not.toContain("s1");
    }
    // At the default of 2 the arrival lands on a page from before the import. At 3 slide 1 is
    // already in view and receives it.
    if (number === (story.arrivesAt ?? 2)) {
      doc.pageIndex = story.turnedTo ?? doc.pageIndex;
      if (story.picture) currentPage(doc).images.push(story.picture);
      const color = newTextColor(currentPage(doc), "#000000");
      if (story.text) currentPage(doc).texts.push({ ...story.text, color });
    }
    return `s${number}`;
  }
  const added = await addSlides(
    {
      doc,
      history,
      finishWork() {},
      documentChanged() {},
      contentChanged() {},
      report(number) {
        // The timer lets addSlides go on to its wait for the slide that never comes, so the abort
        // has to end that wait.
        if (number === story.cancelAt) setTimeout(() => cancelling.abort());
      },
      cancel: cancelling.signal,
    },
    Promise.resolve({ count: slides, render, close: async () => {} }),
    { replace, keepWritingPage, size: { width: 800, height: 600 }, boardColor: "#000000" },
  ).catch(() => "failed");
  return { doc, history, added };
}

// After the story come the outline, the answer and then the outline after each undo. In the first
// row one undo takes away all three slides, and the next takes the stroke.
test.each<[Story, string, number | string, ...string[]]>([
  [{}, "p1 p2+ [s1] s2 s3", 3, "p1 [p2+]", "p1 [p2]"],
  [{ cancelAt: 3 }, "p1 [p2+]", 0, "p1 [p2]"],
  [{ replace: true }, "[s1] s2 s3", 3],
  [{ replace: true, keepWritingPage: true }, "- [s1] s2 s3", 3],
  [{ replace: true, keepWritingPage: true, cancelAt: 3 }, "p1 [p2+]", 0, "p1 [p2]"],
  [{ replace: true, failAt: 3 }, "p1 [p2+]", "failed", "p1 [p2]"],
  [{ boards: true }, "p1+ saved p2+ [s1] s2 s3", 3, "[p1+] saved p2+", "[p1+] p2+", "[p1] p2+", "p1 [p2]"],
  [{ boards: true, cancelAt: 3 }, "[p1+] saved p2+", 0, "[p1+] p2+", "[p1] p2+", "p1 [p2]"],
  [{ boards: true, replace: true, keepWritingPage: true }, "-+ saved [s1] s2 s3", 3],
  [
    { boards: true, replace: true, keepWritingPage: true, cancelAt: 3 },
    "[-+] saved p1 p2+",
    0,
    "[-+] p1 p2+",
  ],
])("%j leaves %s, and every undo takes one thing back", async (story, expected, count, ...undone) => {
  const { doc, history, added } = await run(story);
  expect([outline(doc), added]).toEqual([expected, count]);
  for (const state of undone) {
    history.undo(doc);
    expect(outline(doc)).toBe(state);
  }
});

// In the second row there is room for 3 slides at the start, but the saved page makes 98 of 97, so
// the import has to stop after 2. In the last row the writing page takes one of the hundred places
// and leaves 99.
test.each<[Story, number]>([
  [{ pages: 98 }, 2],
  [{ pages: 97, boards: true }, 2],
  [{ pages: 100, slides: 120, replace: true }, 100],
  [{ pages: 100, slides: 120, replace: true, keepWritingPage: true }, 99],
])("%j ends at a hundred pages", async (story, count) => {
  const { doc, added } = await run(story);
  expect([doc.pages.length, added]).toEqual([100, count]);
});

// The picture comes onto an old page. A cancel or an undo must leave it there, and a replacement
// must carry it over to the first slide, also from a page other than the one first in view.
test.each<[Story, string]>([
  [{ cancelAt: 3 }, "p1 [p2+]"],
  [{}, "p1 [p2+]"],
  [{ replace: true }, "[s1] s2 s3"],
  [{ replace: true, turnedTo: 0 }, "[s1] s2 s3"],
])("a phone's picture outlasts the page it came onto: %j", async (story, expected) => {
  const picture = { id: "photo" } as PageImage;
  const { doc, history } = await run({ ...story, picture });
  // Appended slides end up in view, so an undo is needed to get back to the page with the picture.
  if (!story.cancelAt && !story.replace) history.undo(doc);
  expect([outline(doc), currentPage(doc).images]).toEqual([expected, [picture]]);
});

// In the first row the text lands on an old page and moves to the first slide. In the second it
// lands on slide 1, and the cancel at 4 moves it back to the old page. Both times its colour has
// to change to suit the new page.
test.each<Story>([
  { replace: true, arrivesAt: 1 },
  { slides: 4, arrivesAt: 3, cancelAt: 4 },
])("a phone's text shows on the page that it ends up on: %j", async (story) => {
  const { doc } = await run({ ...story, text: { id: "text" } as PageText });
  const shown = currentPage(doc);
  expect(shown.texts.map(({ color }) => color)).toEqual([newTextColor(shown, "#000000")]);
});
