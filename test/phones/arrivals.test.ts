/*
 * Hands texts to the code that places what phones send, on a board in a real browser page, and
 * checks where they land and how much work they cause. openBoard joins a drawing surface with its
 * arrivals and returns both as one handle. The tests run their steps inside the page through that
 * handle, and only plain values come back to be compared.
 */
import { expect, onTestFinished, test } from "vitest";
import type { PageText } from "../../src/renderer/src/document/document.ts";
import { openSourcePage } from "../support/page.ts";
import { showSurface } from "../support/surface.ts";

async function openBoard() {
  const source = await openSourcePage({ width: 1280, height: 720 });
  onTestFinished(source.close);
  const board = await showSurface(source.page);
  // Functions can't leave the page, so the result stays there and the tests hold a handle to it.
  return board.evaluateHandle(async (surface) => {
    const { createArrivals } = await load<
      typeof import("../../src/renderer/src/classroom/upload/arrivals.ts")
    >("/src/classroom/upload/arrivals.ts");
    const { doc, history, canvas, texts, settings } = surface;
    const arrivals = createArrivals({
      doc,
      history,
      board: canvas,
      // A function, so that the color is read when it is asked for and not fixed at the start.
      boardColor: () => settings.boardColor,
      paint: texts.paint,
      paintNewest: texts.paintNewest,
      refresh() {},
      selectImage() {},
    });
    return { ...surface, arrivals };
  });
}

test("a class's long texts leave frames to the pens, and one that stands is neither measured nor painted again", async () => {
  const board = await openBoard();
  const seen = await board.evaluate(async ({ doc, texts, arrivals }) => {
    // Both counters wrap the prototype, so they see every 2D context of this kind in the page. The
    // wrappers are plain functions because they have to pass on the context as this.
    let measured = 0;
    const { measureText } = CanvasRenderingContext2D.prototype;
    CanvasRenderingContext2D.prototype.measureText = function (line) {
      measured++;
      return measureText.call(this, line);
    };
    let painted = 0;
    const { fillText } = CanvasRenderingContext2D.prototype;
    CanvasRenderingContext2D.prototype.fillText = function (...line) {
      painted++;
      fillText.apply(this, line);
    };
    const layer = document.querySelector<HTMLCanvasElement>("canvas#texts")!;
    const pixels = () => layer.getContext("2d")!.getImageData(0, 0, layer.width, layer.height).data;
    let frames = 0;
    // Counts the frames that the browser gets while the texts are placed; work done in one block
    // would hold them all back.
    requestAnimationFrame(function count() {
      frames++;
      requestAnimationFrame(count);
    });

    const count = 30;
    const words = "All my homework. ".repeat(230);
    // All thirty arrive at once, each of over 3900 letters, with the number of its phone in front.
    await Promise.all(Array.from({ length: count }, (_, phone) => arrivals.text(`${phone} ${words}`)));
    // parseInt stops at the first space, so "12 All my homework." gives 12.
    const placed = doc.pages[0]!.texts.map(({ text }) => parseInt(text, 10));
    const shown = pixels();
    // If each text was painted once on arrival, this equals the calls of one full painting, and
    // the difference in again is 0.
    const paintedOnce = painted;
    // From here the counters see nothing but the full painting that follows.
    measured = painted = 0;
    texts.paint();
    return {
      inOrder: placed.every((phone, index) => phone === index),
      count: placed.length,
      frames,
      measured,
      again: paintedOnce - painted,
      asPainted: pixels().every((value, index) => value === shown[index]),
    };
  });
  expect(seen).toMatchObject({ inOrder: true, count: 30, again: 0, asPainted: true });
  expect(seen.frames).toBeGreaterThan(3);
  // Only each one's line height.
  expect(seen.measured).toBe(30);
});

test("a long text lies on the board with all its lines, and the longest still begins there", async () => {
  const board = await openBoard();
  const texts = await board.evaluate(async ({ doc, arrivals }) => {
    // Short, middle and very long texts are mixed, and each waits for the one before, so every
    // text has to find room among what already lies there.
    for (const letters of [600, 600, 4000, 40, 600, 4000, 600, 40, 40, 600, 600, 600]) {
      await arrivals.text("All my homework. ".repeat(240).slice(0, letters));
    }
    return doc.pages[0]!.texts;
  });
  // Places are stored as centers: a text with centerX 300 and width 200 begins at 200.
  const left = ({ centerX, width }: PageText) => centerX - width / 2;
  const top = ({ centerY, height }: PageText) => centerY - height / 2;
  expect(Math.min(...texts.flatMap((text) => [left(text), top(text)]))).toBeGreaterThanOrEqual(0);
  expect(Math.max(...texts.map((text) => left(text) + text.width))).toBeLessThanOrEqual(1280);
  // The texts of 4000 letters may run out at the bottom; the others must fit whole.
  const whole = texts.filter(({ text }) => text.length < 1000);
  expect(Math.max(...whole.map((text) => top(text) + text.height))).toBeLessThanOrEqual(720);
  // Two texts with the same center would lie on top of each other.
  const places = new Set(texts.map(({ centerX, centerY }) => `${centerX} ${centerY}`));
  expect(places.size).toBe(texts.length);
});

test("what arrives while the lesson makes way for another lies on that one", async () => {
  const board = await openBoard();
  const texts = await board.evaluate(async ({ doc, arrivals }) => {
    const { createPage } =
      await load<typeof import("../../src/renderer/src/document/pages.ts")>("/src/document/pages.ts");
    arrivals.hold(true);
    const placing = arrivals.text("Here");
    // Five frames would be time enough for a text that wasn't held, so a count of 0 shows that the
    // hold works.
    for (let frame = 0; frame < 5; frame++) await new Promise(requestAnimationFrame);
    const before = doc.pages[0]!.texts.length;
    // Letting go must not place the text at once: the page is exchanged one microtask later, and
    // the text has to land on the new one.
    arrivals.hold(false);
    // Whoever asked goes on after that.
    await Promise.resolve();
    doc.pages = [createPage()];
    return [before, await placing, doc.pages[0]!.texts.length];
  });
  expect(texts).toEqual([0, true, 1]);
});
