import type { Place } from "../test/support/hands.ts";
import { useFingers } from "../test/vexilo/fingers.ts";
import { startTool } from "../test/vexilo/tool.ts";
import type { Figure } from "./document.ts";
import { watchFrames } from "./frames.ts";

const stepsPerRound = 200;

/** Ten fingers, each on a wide loop of its own. */
const placesAt = (step: number): Place[] =>
  Array.from({ length: 10 }, (_, finger) => [
    200 + 165 * finger + 150 * Math.cos(step / 13),
    540 + 450 * Math.sin(step / 17 + finger + 1),
  ]);

/** The test tool's draw window, with fingers that never lift. */
export async function drawTestFigures(): Promise<Figure[]> {
  const tool = await startTool({ display: { width: 1920, height: 1080 } });
  try {
    await tool.page.click("#btn-home-draw");
    const draw = await tool.drawPage();
    await draw.locator("#draw-exit").waitFor();
    const fingers = await useFingers(draw);
    const framesDuring = await watchFrames(draw);
    let step = 0;
    await fingers("touchStart", placesAt(step));

    // Of some rounds the best one: what else the machine does only ever adds.
    const longest: number[] = [];
    for (let round = 0; round < 6; round++) {
      const frames = await framesDuring(async () => {
        do await fingers("touchMove", placesAt(++step));
        while (step % stepsPerRound);
      });
      longest.push(frames[0]!);
    }
    const value = Math.min(...longest.slice(1));
    return [{ name: "ten fingers with long strokes, the longest frame", value, unit: "ms", atMost: 34 }];
  } finally {
    await tool.program.stop();
  }
}
