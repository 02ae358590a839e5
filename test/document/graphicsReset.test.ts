import { expect, test } from "vitest";
import { openSourcePage } from "../support/page.ts";
import { difference } from "../support/pixels.ts";
import { showSurface } from "../support/surface.ts";

test("what a reset of the graphics card takes off the board is painted again", async () => {
  const source = await openSourcePage({ width: 800, height: 500 });
  const { page } = source;
  try {
    const board = await showSurface(page);
    await board.evaluate(({ doc, settings, texts, repaint }) => {
      settings.boardGrid = "grid";
      for (const aboveInk of [false, true]) {
        const text = { ...texts.create()!, text: "Sugar", centerY: aboveInk ? 100 : 300, aboveInk };
        doc.pages[0]!.texts.push(text);
      }
      const points = [100, 400, 700].map((x) => ({ x, y: 200, pressure: 1 }));
      doc.pages[0]!.strokes.push({ color: "#ffffff", size: 6, kind: "pen", pointer: "pen", points });
      repaint();
    });
    const before = await page.screenshot();
    await page.evaluate(() => {
      for (const canvas of document.querySelectorAll("canvas")) {
        canvas.getContext("2d")?.reset();
        canvas.getContext("bitmaprenderer")?.transferFromImageBitmap(null);
      }
    });
    expect((await difference(page, before, await page.screenshot())).count).toBeGreaterThan(1000);
    await page.evaluate(() => {
      for (const canvas of document.querySelectorAll("canvas")) {
        if (canvas.id) canvas.dispatchEvent(new Event("contextrestored"));
      }
    });
    expect(await difference(page, before, await page.screenshot())).toEqual({ count: 0, worst: 0 });
  } finally {
    await source.close();
  }
});
