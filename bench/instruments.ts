/*
 * Opens a board file with 3,000 strokes and drags things about on top of it, taking the longest
 * frame of each drag. The file is written before the program's board is used, then opened through
 * the menu as a user would. The drawing instruments are each dragged and turned, then the curtain
 * and the magnifier are dragged, all in one program and on the same page.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { createPage } from "../src/renderer/src/document/pages.ts";
import { writeQuillet } from "../src/renderer/src/storage/boardFile/index.ts";
import { type Place, useHands } from "../test/support/hands.ts";
import { startProgram } from "../test/support/program.ts";
import type { Figure } from "./document.ts";
import { drag, watchFrames } from "./frames.ts";
import { strokes } from "./strokes.ts";

/** The parts by which each is dragged and turned. */
const instruments = [
  ["a ruler", "straight", ".ruler-angle", ".ruler-rotate"],
  ["a set square", "square45", ".ruler-angle", ".ruler-rotate"],
  ["a protractor", "protractor", ".ruler-angle", ".ruler-rotate"],
  ["a compass", "compass", ".compass-hinge", ".sweep"],
] as const;

/** Once around, back to where it began. */
const loop = ([x, y]: Place): Place[] =>
  Array.from({ length: 61 }, (_, step) => {
    // Sixty steps of 6 degrees make the full turn. Step 0 is the starting place itself, step 15
    // lies 100 left and 200 up, step 30 lies 200 left, and step 60 is the start again.
    const angle = (step * Math.PI) / 30;
    return [x + 100 * (Math.cos(angle) - 1), y - 200 * Math.sin(angle)];
  });

/** An instrument, the curtain or the magnifier keeps up with the hand on a crowded page. */
export async function instrumentFigures(): Promise<Figure[]> {
  const pages = [{ ...createPage(), strokes: strokes(3000, 16) }];
  const program = await startProgram({
    prepare: ({ documents }) =>
      writeFileSync(join(documents, "crowded.quillet"), writeQuillet({ pageIndex: 0, pages }, 1920, 1080)),
  });
  try {
    const { page, press, inked } = await useHands(await program.board());
    program.choose(join(program.folders.documents, "crowded.quillet"));
    await press("menu");
    await press("open");
    // Asks again until some ink is seen. Without this the first frames measured would include
    // opening the file.
    while ((await inked()).length === 0);
    const framesDuring = await watchFrames(page);

    /** Of some rounds the best one: what else the machine does only ever adds. */
    async function longestFrame(part: string): Promise<number> {
      const longest: number[] = [];
      for (let round = 0; round < 5; round++) {
        // Read anew in each round, since the drag before may have left the part elsewhere and the
        // press must land on its middle. A part that is not visible has no box, and the run fails
        // here.
        const { x, y, width, height } = (await page.locator(part).boundingBox())!;
        longest.push((await framesDuring(() => drag(page, loop([x + width / 2, y + height / 2]))))[0]!);
      }
      return Math.min(...longest);
    }

    const figures: Figure[] = [];
    for (const [name, kind, grip, turner] of instruments) {
      await press("more");
      await press("ruler");
      await page.locator(`#ruler-picker [data-kind=${kind}]`).click();
      for (const [doing, part] of Object.entries({ dragging: grip, turning: turner })) {
        const value = await longestFrame(`#rulers ${part}`);
        figures.push({ name: `${doing} ${name}, the longest frame`, value, unit: "ms", atMost: 34 });
      }
      // The next instrument is looked up by the same selectors, and Playwright refuses to measure
      // a part when several elements match.
      await page.locator("#rulers .ruler-close").click();
    }
    for (const [tool, part] of Object.entries({ curtain: ".curtain-sheet", magnifier: ".magnifier-lens" })) {
      await press("more");
      await press(tool);
      const value = await longestFrame(part);
      figures.push({ name: `dragging the ${tool}, the longest frame`, value, unit: "ms", atMost: 34 });
      await page.keyboard.press("Escape");
    }
    return figures;
  } finally {
    await program.stop();
  }
}
