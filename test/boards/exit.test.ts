/*
 * Checks that ink survives the end of the program, by looking for finished strokes in the pixels
 * of the page's canvas and in the stored session. One test keeps drawing while the program quits,
 * then starts it again, accepts the offered lesson and compares the strokes found with those last
 * seen. The other leaves the offer unanswered, draws one stroke and reads the session file after
 * quitting.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { storedPages } from "./people.ts";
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
      // The box is 40 by 20 canvas pixels around the middle of the stroke.
      const { data } = surface.getImageData(x * layer.width - 20, y * layer.height - 10, 40, 20);
      // Every fourth byte is the alpha value, so ink counts in whatever colour it has.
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
      // Stroke 0 runs from 0.075 to 0.125; the next begins at 0.155, so neighbours stay apart.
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
  // The loop ends only when a reading fails, which leaves the last complete one in `seen`.
  const watching = watch().catch(() => {});
  await expect.poll(() => seen.length).toBeGreaterThan(2);
  await program.quit();
  // From here on `seen` no longer changes.
  await watching;

  const after = await (await program.startAgain()).board();
  await after.locator("[data-choice=yes]").click();
  await expect.poll(() => written(after)).toEqual(seen);
});

test("what is written while the last lesson is offered is stored without waiting for its pictures", async () => {
  const slide = { BackgroundImagePngBase64: "iVBORw0KGgo=", Strokes: [], Images: [], Texts: [] };
  const { program, boards } = await startWithBoards([{ position: 5 }], {
    prepare: ({ userData }) =>
      writeFileSync(
        join(userData, "classroom-session.json"),
        JSON.stringify({ currentIndex: 0, json: JSON.stringify({ Pages: [slide] }) }),
      ),
  });
  const page = await program.board();
  await page.locator("[data-choice=yes]").waitFor();
  await page.locator("#hid-chrome").waitFor({ state: "attached" });
  // No picture is ever decoded.
  await page.evaluate(() => {
    Worker.prototype.postMessage = () => {};
  });
  await boards.draw(0, {
    line: [
      { x: 0.1, y: 0.1 },
      { x: 0.2, y: 0.1 },
    ],
    size: 8,
    speed: 1,
  });
  await expect.poll(() => written(page)).not.toEqual([]);
  await program.quit();
  const pages = storedPages(join(program.folders.userData, "classroom-session.json"));
  // The offered page comes first, still without strokes, and the new stroke is on a second page.
  expect(pages.map(({ Strokes }) => Strokes.length)).toEqual([0, 1]);
});
