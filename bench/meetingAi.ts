import { pageBodies } from "../src/renderer/src/meeting/transcript/reply.ts";
import { openSourcePage } from "../test/support/page.ts";
import type { Figure } from "./document.ts";
import { filled, replyFigure } from "./replies.ts";

const replies = {
  "sound markup": filled("<p>Words &amp; more</p><flow><node>A</node><arrow>so</arrow><node>B</node></flow>"),
  "nested tags": filled("<flow><p><arm>"),
  "nested tags with stray end tags": filled("<p></td>"),
  "tags without an end": filled("<a b"),
  "tags that end inside quotes": `${filled("<a:b=")}b c='>`,
  "one chain of boxes": `<flow>${filled("<node id=a>A</node><arrow/>")}`,
};

/** From the capture's text to the cut-out's, for words on a board's pane. */
async function maskFigure(): Promise<Figure> {
  const { page, close } = await openSourcePage();
  try {
    const value = await page.evaluate(async () => {
      const { maskFreeform } = await load<typeof import("../src/renderer/src/meeting/explain/mask.ts")>(
        "/src/meeting/explain/mask.ts",
      );
      const box = { x: 0, y: 0, w: 1000, h: 800 };
      const surface = new OffscreenCanvas(box.w, box.h).getContext("2d")!;
      surface.fillStyle = "#d4e6e8";
      surface.fillRect(0, 0, box.w, box.h);
      surface.font = "48px sans-serif";
      for (let y = 60; y < box.h; y += 90) surface.strokeText("Words that somebody wants explained", 40, y);
      const shot = (await (await surface.canvas.convertToBlob()).bytes()).toBase64();
      const points = Array.from({ length: 300 }, (_, step) => ({
        x: 500 + 492 * Math.cos(step / 50),
        y: 400 + 392 * Math.sin(step / 50),
      }));
      const times: number[] = [];
      for (let round = 0; round < 15; round++) {
        const start = performance.now();
        await maskFreeform(shot, box, points);
        times.push(performance.now() - start);
      }
      // What else the machine does only ever adds.
      return Math.min(...times);
    });
    return { name: "the mask of a region of 1,000 x 800 dip", value, unit: "ms", atMost: 100 };
  } finally {
    await close();
  }
}

export const meetingAiFigures = async (): Promise<Figure[]> => [
  ...Object.entries(replies).map(([name, markup]) =>
    replyFigure(name, () => pageBodies(`[[start]]${markup}[[end]]`, 1)),
  ),
  await maskFigure(),
];
