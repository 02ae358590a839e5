import { afterAll, beforeAll, expect, it } from "vitest";
import type { PageText } from "../../src/renderer/src/document/document.ts";
import { openSourcePage, type SourcePage } from "../support/page.ts";

let source: SourcePage;

beforeAll(async () => {
  source = await openSourcePage();
});

afterAll(() => source.close());

it("texts opened on a smaller canvas show all their words", async () => {
  const inked = await source.page.evaluate(async () => {
    const pages =
      await load<typeof import("../../src/renderer/src/document/pages.ts")>("/src/document/pages.ts");
    const texts =
      await load<typeof import("../../src/renderer/src/document/texts.ts")>("/src/document/texts.ts");
    const files = await load<typeof import("../../src/renderer/src/storage/boardFile/index.ts")>(
      "/src/storage/boardFile/index.ts",
    );

    function inkOf(text: PageText): number {
      const surface = new OffscreenCanvas(1280, 720).getContext("2d")!;
      texts.drawPageTexts(surface, [text]);
      const { data } = surface.getImageData(0, 0, 1280, 720);
      return data.filter((value, index) => index % 4 === 3 && value > 0).length;
    }

    const note = texts.shrinkToLongestLine({
      id: crypto.randomUUID(),
      text: "The water cycle has four stages\nwhich every pupil can name",
      fontFamily: "",
      fontSize: 28,
      fontBold: false,
      color: "#000000",
      centerX: 600,
      centerY: 300,
      width: 900,
      height: 40,
      angleDegrees: 0,
      zIndex: 0,
      aboveInk: false,
    });
    const board = pages.createDocument();
    board.pages[0]!.texts.push(note);
    const json = files.writeQuillet(board, 1920, 1080);
    const [opened] = files.readQuillet(json, 1280, 720)!.document.pages[0]!.texts;
    const roomy = { ...opened!, height: opened!.height + 400, centerY: opened!.centerY + 200 };
    return { shown: inkOf(opened!), whole: inkOf(roomy) };
  });
  expect(inked.shown).toBeGreaterThan(0);
  expect(inked.shown).toBe(inked.whole);
});
