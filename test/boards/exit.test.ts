import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { startWithBoards } from "./program.ts";

/** The middles of short strokes, from 0 to 1. */
const strokes = Array.from({ length: 160 }, (_, stroke) => ({
  x: 0.1 + 0.08 * (stroke % 10),
  y: 0.1 + 0.05 * Math.floor(stroke / 10),
}));

/** Which of the strokes stand among the finished ink. */
const written = (page: Page) =>
  page.evaluate((places) => {
    const layer = document.querySelector<HTMLCanvasElement>("canvas#dry")!;
    const surface = layer.getContext("2d")!;
    return places.flatMap(({ x, y }, stroke) => {
      const { data } = surface.getImageData(x * layer.width - 20, y * layer.height - 10, 40, 20);
      return data.some((value, index) => index % 4 === 3 && value > 100) ? [stroke] : [];
    });
  }, strokes);

test.each([
  ["classroom", "#hid-chrome"],
  ["meeting", ".board-glass"],
] as const)("whoever writes on while a %s ends finds again all that was seen", async (edition, ready) => {
  const { program, boards } = await startWithBoards([{ position: 5 }], { edition });
  const page = await program.board();
  await page.locator(ready).first().waitFor();

  async function writeOn() {
    for (const { x, y } of strokes) {
      const line = [x - 0.025, x + 0.025].map((end) => ({ x: end, y }));
      await boards.draw(0, { line, size: 8, speed: 1 });
    }
  }
  let seen: number[] = [];
  async function watch() {
    for (;;) seen = await written(page);
  }
  // An order to a program that has ended meanwhile is never answered.
  void writeOn();
  const watching = watch().catch(() => {});
  await expect.poll(() => seen.length).toBeGreaterThan(2);
  await program.quit();
  await watching;

  const after = await (await program.startAgain()).board();
  await after.locator("[data-choice=yes]").click();
  await expect.poll(() => written(after)).toEqual(seen);
});
