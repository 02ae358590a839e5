import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { PagePreview } from "../../src/renderer/src/classroom/pagePreview/pagePreview.ts";
import type { BoardDocument } from "../../src/renderer/src/document/document.ts";
import { stopClock } from "../support/clock.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";

interface Preview {
  doc: BoardDocument;
  preview: PagePreview;
  /** Pages painted since the last look. */
  painted: number[];
  calls: string[];
  boardsPlaced: boolean;
  addInk(index: number): void;
}

declare global {
  interface Window {
    previewed: Preview;
  }
}

let source: SourcePage;

beforeAll(async () => {
  source = await openSourcePage({ width: 1366, height: 768 });
});

beforeEach(async () => {
  await source.page.goto(`${source.origin}/empty`);
  // Or a busy machine would spread the thumbnails over any number of frames.
  await stopClock(source.page);
  await source.page.evaluate(async () => {
    await load("/src/ui/theme.css");
    const { createPage } =
      await load<typeof import("../../src/renderer/src/document/pages.ts")>("/src/document/pages.ts");
    const { setLanguage } =
      await load<typeof import("../../src/renderer/src/language.ts")>("/src/language.ts");
    const { createPagePreview } = await load<
      typeof import("../../src/renderer/src/classroom/pagePreview/pagePreview.ts")
    >("/src/classroom/pagePreview/pagePreview.ts");
    await setLanguage("en");
    const toolbar = document.createElement("div");
    toolbar.style.cssText = "position: fixed; bottom: 8px; height: 68px";
    document.body.append(toolbar);
    const doc: BoardDocument = { pageIndex: 50, pages: Array.from({ length: 100 }, createPage) };
    const painted: number[] = [];
    const calls: string[] = [];
    window.previewed = {
      doc,
      painted,
      calls,
      boardsPlaced: false,
      addInk(index) {
        const point = { x: 1, y: 1, pressure: 0.5 };
        doc.pages[index]?.strokes.push({
          color: "#ffffff",
          size: 2,
          kind: "pen",
          pointer: "pen",
          points: [point],
        });
      },
      preview: createPagePreview({
        doc,
        toolbar,
        paint: (_canvas, index) => painted.push(index),
        openPage: (index) => calls.push(`open ${index}`),
        deletePage: (index) => calls.push(`delete ${index}`),
        writingPage: (index) => index === 0 && window.previewed.boardsPlaced,
      }),
    };
  });
});

afterAll(() => source.close());

/** Runs in the page; thumbnails are painted in the frames that follow. */
async function act(work: (previewed: Preview) => void): Promise<number[]> {
  await source.page.evaluate(`(${work})(window.previewed)`);
  return source.page.evaluate(async () => {
    for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame);
    return window.previewed.painted.splice(0).sort((a, b) => a - b);
  });
}

const list = () => source.page.locator(".page-list");
const scrolled = () => list().evaluate((element) => element.scrollTop);
const card = (index: number) => source.page.locator(".page-card").nth(index);

/** How far a card reaches out of the list, above and below. */
async function overlap(index: number): Promise<[number, number]> {
  const [inner, outer] = await Promise.all([card(index).boundingBox(), list().boundingBox()]);
  if (!inner || !outer) throw new Error("not laid out");
  return [outer.y - inner.y, inner.y + inner.height - outer.y - outer.height].map(Math.round) as [
    number,
    number,
  ];
}

describe("thumbnails", () => {
  it("are painted when they come into view, and again when their page changed", async () => {
    const first = await act(({ preview }) => preview.open());
    expect(first).toContain(50);
    expect(first.length).toBeLessThan(10);
    expect(await act(({ preview }) => preview.refresh())).toEqual([]);
    expect(
      await act(({ preview, addInk }) => {
        addInk(51);
        addInk(98);
        preview.refresh();
      }),
    ).toEqual([51]);
    await list().evaluate((element) => element.scrollTo(0, element.scrollHeight));
    expect(await act(() => {})).toContain(98);
  });

  it("are all painted anew when the board's colour may have changed", async () => {
    const first = await act(({ preview }) => preview.open());
    expect(await act(({ preview }) => preview.refresh("keep"))).toEqual(first);
  });

  it("cost nothing while the panel is closed", async () => {
    expect(await act(({ preview }) => preview.refresh())).toEqual([]);
    expect(await card(0).count()).toBe(0);
  });
});

describe("the list", () => {
  it("opens around the current page and scrolls no further than a turned page needs", async () => {
    await act(({ preview }) => preview.open());
    const [above, below] = await overlap(50);
    expect(Math.abs(above - below)).toBeLessThanOrEqual(1);
    await act(({ doc, preview }) => {
      doc.pageIndex = 52;
      preview.refresh();
    });
    expect((await overlap(52))[1]).toBe(0);
    await act(({ doc, preview }) => {
      doc.pageIndex = 20;
      preview.refresh();
    });
    expect((await overlap(20))[0]).toBe(0);
  });

  it("offers every page but the writing page for deletion", async () => {
    await act((previewed) => {
      previewed.doc.pages.length = 2;
      previewed.doc.pageIndex = 0;
      previewed.boardsPlaced = true;
      previewed.preview.open();
    });
    expect(await source.page.locator(".page-delete").filter({ visible: true }).count()).toBe(1);
    expect(await source.page.locator(".page-card").allInnerTexts()).toEqual([
      "Interconnection page\nPage 1",
      "Page 2",
    ]);
    await card(1).locator(".page-delete").click();
    await card(1)
      .locator(".page-thumb")
      .click({ position: { x: 20, y: 20 } });
    expect(await source.page.evaluate(() => window.previewed.calls)).toEqual(["delete 1", "open 1"]);
  });

  it.each([
    ["ltr", false, "right"],
    ["ltr", true, "left"],
    ["rtl", false, "left"],
    ["rtl", true, "right"],
  ])("stands where the page buttons are: %s, mirrored %s", async (direction, mirrored, side) => {
    await source.page.evaluate(
      ({ direction, mirrored }) => {
        document.documentElement.dir = direction;
        window.previewed.preview.setSide(mirrored);
        window.previewed.preview.open();
      },
      { direction, mirrored },
    );
    const box = await source.page.locator("#page-preview").boundingBox();
    expect(box?.x).toBe(side === "left" ? 18 : 1366 - 18 - 248);
  });
});

it("keeps a place free for a page that flies in, and stays still meanwhile", async () => {
  await act(({ preview }) => {
    preview.armLanding(60);
    preview.open();
  });
  const landing = () => source.page.evaluate(() => window.previewed.preview.landingBox()?.toJSON());
  expect(await landing()).toBeUndefined();
  const box = await landing();
  expect(box).toMatchObject({ width: 196, height: 104 });
  expect(await card(60).locator("canvas").isVisible()).toBe(false);
  const before = await scrolled();
  await act(({ preview }) => preview.refresh());
  expect(await scrolled()).toBe(before);
  await act(({ preview }) => preview.clearLanding());
  expect(await card(60).locator("canvas").isVisible()).toBe(true);
});
