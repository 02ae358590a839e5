import { expect, test } from "vitest";
import type { BoardDocument, PageImage } from "../../document/document.ts";
import { createHistory } from "../../document/history.ts";
import { createPage, currentPage } from "../../document/pages.ts";
import { addSlides } from "./slideImport.ts";

const named = (backgroundImage: string) => ({ ...createPage(), backgroundImage });
/** The pages by their pictures, the one in view in brackets. */
const outline = ({ pages, pageIndex }: BoardDocument) =>
  pages
    .map(({ backgroundImage = "-" }, at) => (at === pageIndex ? `[${backgroundImage}]` : backgroundImage))
    .join(" ");

interface Story {
  replace?: boolean;
  keepWritingPage?: boolean;
  pages?: number;
  slides?: number;
  cancelAt?: number;
  failAt?: number;
  /** While the second slide is rendered, a board collects a page and somebody presses its undo key. */
  boards?: boolean;
  /** Arrives on the page in view while the second slide is rendered. */
  picture?: PageImage;
}

async function run({ replace = false, keepWritingPage = false, pages = 2, slides = 3, ...story }: Story) {
  const doc: BoardDocument = {
    pageIndex: 1,
    pages: Array.from({ length: pages }, (_, at) => named(`p${at + 1}`)),
  };
  const history = createHistory();
  let reached = 0;
  async function render(number: number) {
    reached = number;
    if (number === story.failAt) throw new Error("broken");
    if (story.boards && number === 2) {
      history.remember(doc);
      doc.pages.splice(1, 0, named("board"));
      history.undo(doc);
    }
    if (story.picture && number === 2) currentPage(doc).images.push(story.picture);
    return `s${number}`;
  }
  const added = await addSlides(
    {
      doc,
      history,
      finishWork() {},
      documentChanged() {},
      report() {},
      cancelled: () => reached === story.cancelAt,
    },
    { count: slides, render, close: async () => {} },
    { replace, keepWritingPage, size: { width: 800, height: 600 }, boardColor: "#000000" },
  ).catch(() => "failed");
  return { doc, history, added };
}

test.each<[Story, string, number | string]>([
  [{}, "p1 p2 [s1] s2 s3", 3],
  [{ replace: true }, "[s1] s2 s3", 3],
  [{ replace: true, keepWritingPage: true }, "- [s1] s2 s3", 3],
  [{ replace: true, cancelAt: 3 }, "p1 [p2]", 0],
  [{ replace: true, failAt: 3 }, "p1 [p2]", "failed"],
  [{ boards: true }, "p1 board p2 [s1] s2 s3", 3],
  [{ boards: true, cancelAt: 3 }, "p1 board [p2]", 0],
  [{ boards: true, replace: true }, "board [s1] s2 s3", 3],
])("%j leaves %s", async (story, expected, count) => {
  const { doc, history, added } = await run(story);
  expect([outline(doc), added]).toEqual([expected, count]);
  const appended = count === 3 && !story.replace;
  history.undo(doc);
  expect(outline(doc)).toBe(appended ? "p1 [p2]" : expected);
});

test.each<[Story, number]>([
  [{ pages: 98 }, 2],
  [{ pages: 97, boards: true }, 2],
  [{ pages: 100, slides: 120, replace: true }, 100],
  [{ pages: 100, slides: 120, replace: true, keepWritingPage: true }, 99],
])("%j ends at a hundred pages", async (story, count) => {
  const { doc, added } = await run(story);
  expect([doc.pages.length, added]).toEqual([100, count]);
});

test("a phone's picture that came onto a slide outlasts the cancel", async () => {
  const picture = { id: "photo" } as PageImage;
  const { doc } = await run({ picture, cancelAt: 3 });
  expect([outline(doc), currentPage(doc).images]).toEqual(["p1 [p2]", [picture]]);
});
