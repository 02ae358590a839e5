/*
 * Sets up a drawing surface on four canvases in the page it runs in, writes the same word over and
 * over through the pens, and times nothing but the lift. Each round puts the page back to the same
 * strokes first, so that lifts over no ink and over the given ink can be compared.
 */
import type { Stroke } from "../src/renderer/src/document/document.ts";
import { currentPage } from "../src/renderer/src/document/pages.ts";
import { createGlassPens } from "../src/renderer/src/meeting/glass/glassPens.ts";
import { createSurface } from "../src/renderer/src/meeting/surface.ts";
import { usual } from "./inkPage.ts";

/** Runs inside a page. Times are in ms. */

const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));

/** How long the lift of a pen takes that has written a word of 500 samples, on an empty page and on one with the ink. */
export async function lifts(ink: Stroke[]): Promise<{ empty: number; full: number }> {
  const stage = document.body.appendChild(document.createElement("div"));
  stage.style.cssText = "position: fixed; inset: 0";
  stage.innerHTML = ["hl", "hl-live", "dry", "wet"]
    .map((id) => `<canvas id="${id}" style="position: absolute; width: 100%; height: 100%"></canvas>`)
    .join("");
  const surface = createSurface(stage, () => {});
  const pens = createGlassPens(surface.ink);
  const at = (sample: number) => ({
    x: 400 + 0.6 * sample + 18 * Math.cos(sample / 7),
    y: 500 + (25 + 10 * Math.sin(sample / 31)) * Math.sin(sample / 7),
  });

  async function liftOver(strokes: Stroke[]): Promise<number> {
    const times: number[] = [];
    for (let round = 0; round < 30; round++) {
      // A copy, so that strokes added in a round neither reach the caller's array nor pile up over
      // the rounds.
      currentPage(surface.doc).strokes = [...strokes];
      surface.view.paintDry(currentPage(surface.doc));
      // One down, 498 moves and the up at sample 499 make the 500 samples.
      pens.down("0:0", at(0), 900, "#000000", 3);
      for (let sample = 1; sample < 499; sample++)
        pens.move("0:0", at(sample), 900 + 400 * Math.sin(sample / 40));
      // The first callback still runs before its frame is painted. By the second that frame is
      // done, and its work stays out of the measured lift.
      await frame();
      await frame();
      const start = performance.now();
      pens.up("0:0", at(499), 900);
      times.push(performance.now() - start);
    }
    return usual(times);
  }

  surface.resize();
  // This result is dropped: the run only warms up the code.
  await liftOver([]);
  const before = await liftOver([]);
  // Empty pages are timed before and after the full one and averaged, so a slow drift weighs on
  // both sides: 4 ms and 6 ms give 5.
  const full = await liftOver(ink);
  return { empty: (before + (await liftOver([]))) / 2, full };
}
