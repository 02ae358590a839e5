import { expect, onTestFinished, test } from "vitest";
import { openSourcePage } from "../support/page.ts";
import { showSurface } from "../support/surface.ts";

test("a class's long texts leave frames to the pens, and one that stands is not measured again", async () => {
  const source = await openSourcePage({ width: 1280, height: 720 });
  onTestFinished(source.close);
  const board = await showSurface(source.page);
  const seen = await board.evaluate(async ({ doc, history, canvas, texts, settings }) => {
    const { createArrivals } = await load<
      typeof import("../../src/renderer/src/classroom/upload/arrivals.ts")
    >("/src/classroom/upload/arrivals.ts");
    let measured = 0;
    const { measureText } = CanvasRenderingContext2D.prototype;
    CanvasRenderingContext2D.prototype.measureText = function (line) {
      measured++;
      return measureText.call(this, line);
    };
    let frames = 0;
    requestAnimationFrame(function count() {
      frames++;
      requestAnimationFrame(count);
    });

    const arrivals = createArrivals({
      doc,
      history,
      board: canvas,
      boardColor: () => settings.boardColor,
      paint: texts.paint,
      refresh() {},
      selectImage() {},
    });
    const count = 30;
    for (let phone = 0; phone < count; phone++) arrivals.text(`${phone} ${"All my homework. ".repeat(230)}`);
    await arrivals.placed();
    const placed = doc.pages[0]!.texts.map(({ text }) => parseInt(text, 10));
    measured = 0;
    texts.paint();
    return {
      inOrder: placed.every((phone, index) => phone === index),
      count: placed.length,
      frames,
      measured,
    };
  });
  expect(seen).toMatchObject({ inOrder: true, count: 30 });
  expect(seen.frames).toBeGreaterThan(3);
  // Only each one's line height.
  expect(seen.measured).toBe(30);
});
