/*
 * Compares the page's work for pen samples on an empty large board with that on a slide, then
 * times turning to other slides. The order matters: the empty board is measured first, then a file
 * of generated slides replaces it, and the turns start from its first page. Work is read from the
 * browser's own task counter, while the wait for a slide is found by looking at a pixel of the
 * canvas.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { createPage } from "../src/renderer/src/document/pages.ts";
import { writeQuillet } from "../src/renderer/src/storage/boardFile/index.ts";
import type { Place } from "../test/support/hands.ts";
import { startProgram } from "../test/support/program.ts";
import type { Figure } from "./document.ts";
import { watchFrames } from "./frames.ts";

/**
 * Opening waits one second for each of them, and there must be at least 15, as the card of page 15
 * is clicked.
 */
const slideCount = 20;

/** Joined letters, as many as fit a line. */
const writing = (line: number): Place[] =>
  Array.from({ length: 200 }, (_, index) => [300 + 5 * index, 200 + 90 * line + 26 * Math.cos(index / 3)]);

/** On a board of 3840 x 2160 pixels, ink costs little more than on a small one, and slides are there at once. */
export async function largeBoardFigures(): Promise<Figure[]> {
  const program = await startProgram({ display: { width: 3840, height: 2160, scale: 2 } });
  try {
    const page = await program.board();
    page.setDefaultTimeout(120_000);
    const press = (command: string) => page.locator(`[data-command=${command}]:visible`).first().click();
    const session = await page.context().newCDPSession(page);
    await session.send("Performance.enable");
    async function worked(): Promise<number> {
      const { metrics } = await session.send("Performance.getMetrics");
      // A running total in seconds, so only the difference of two readings means anything.
      return 1000 * metrics.find(({ name }) => name === "TaskDuration")!.value;
    }

    /** The page's work in ms for a sample, ten of them in three frames, in the best of some strokes. */
    async function sampleWork(): Promise<number> {
      const each: number[] = [];
      for (let line = 0; line < 5; line++) {
        const [first, ...rest] = writing(line);
        await page.mouse.move(...first!);
        await page.mouse.down();
        // Read after the press and, at the end, before the release, so that neither counts as work
        // for a sample.
        const begin = await worked();
        const sent: Promise<void>[] = [];
        // Moves are sent without waiting for each, so that several fall into one frame. Waiting
        // after indexes 3, 6 and 9 of every ten splits them into groups of four, three and three.
        for (const [index, place] of rest.entries()) {
          sent.push(page.mouse.move(...place));
          if ([3, 6, 9].includes(index % 10)) {
            await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(resolve)));
          }
        }
        // All moves must have been handled before the second reading, or their work would be
        // missing from it.
        await Promise.all(sent);
        each.push(((await worked()) - begin) / rest.length);
        await page.mouse.up();
      }
      return Math.min(...each);
    }

    const empty = await sampleWork();

    const slides = await page.evaluate((count) => {
      const canvas = new OffscreenCanvas(3840, 2160);
      const surface = canvas.getContext("2d")!;
      // All slides share one canvas. Each callback runs without a pause up to its call of
      // convertToBlob, which takes a copy of the picture, and only then does the next one paint
      // over it. An await before that call would mix the slides.
      return Promise.all(
        Array.from({ length: count }, async (_, index) => {
          surface.fillStyle = `hsl(${index * 17} 60% 90%)`;
          surface.fillRect(0, 0, 3840, 2160);
          surface.fillStyle = "#203040";
          surface.font = "96px sans-serif";
          for (let line = 1; line < 18; line++)
            surface.fillText(`Slide ${index}, line ${line}`, 160, line * 116);
          return (await (await canvas.convertToBlob()).bytes()).toBase64();
        }),
      );
    }, slideCount);
    const pages = slides.map((backgroundImage) => ({ ...createPage(), backgroundImage }));
    const file = join(program.folders.documents, "slides.quillet");
    writeFileSync(file, writeQuillet({ pageIndex: 0, pages }, 1920, 1080));
    program.choose(file);
    await press("menu");
    await press("open");
    // The strokes of the first measurement are still on the board, so opening a file asks what to
    // do with them.
    await page.locator("[data-choice=discard]").click();
    await page.locator("#page-label").getByText(`1 / ${slideCount}`).waitFor();
    // In a teacher's first sentence small copies of all slides are made.
    await page.waitForTimeout(slideCount * 1000);
    const withSlide = await sampleWork();

    /** The time in ms from a click to the first frame that shows a slide, and the longest frame meanwhile. */
    const framesDuring = await watchFrames(page);
    async function turn(button: string): Promise<{ wait: number; frame: number }> {
      // Set from within the work, because framesDuring hands back only the times of frames.
      let wait = 0;
      const [frame = 0] = await framesDuring(async () => {
        wait = await page
          .locator(button)
          .first()
          .evaluate(async (target: HTMLElement) => {
            // The generated slides are opaque to the edge, so an alpha of 0 near the corner means
            // that no slide is painted there yet. At least one frame is awaited before the first
            // look.
            const surface = document.querySelector<HTMLCanvasElement>("canvas#hl")!.getContext("2d")!;
            const begin = performance.now();
            target.click();
            do await new Promise((resolve) => requestAnimationFrame(resolve));
            while (surface.getImageData(5, 5, 1, 1).data[3] === 0);
            return performance.now() - begin;
          });
        // Keeps the watch going after the slide shows, so that work put off until then still
        // counts for the longest frame.
        await page.waitForTimeout(1500);
      });
      return { wait, frame };
    }
    const next = await turn("[data-command=nextPage]:visible");
    // The card of the far page can be clicked only with the preview open.
    await press("pagePreview");
    const far = await turn(".page-card:nth-child(15) .page-thumb");
    return [
      { name: "the page's work for a pen's sample, empty", value: empty, unit: "ms", atMost: 1.5 },
      { name: "the same on a slide", value: withSlide, unit: "ms", atMost: 1.8 },
      { name: "turning to the next slide, until it shows", value: next.wait, unit: "ms", atMost: 100 },
      { name: "turning to one far away, until it shows", value: far.wait, unit: "ms", atMost: 100 },
      { name: "the longest frame of both", value: Math.max(next.frame, far.frame), unit: "ms", atMost: 150 },
    ];
  } finally {
    await program.stop();
  }
}
