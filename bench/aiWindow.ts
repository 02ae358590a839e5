import { chatOptions } from "../test/ai/aiProgram.ts";
import { startChatSites } from "../test/ai/chatSites.ts";
import { startProgram } from "../test/support/program.ts";
import type { Figure } from "./document.ts";
import { drag } from "./frames.ts";

/** The longest frame of someone who writes from the moment the board shows until the chat page has been loaded. */
async function longestFrame(): Promise<number> {
  const sites = await startChatSites();
  const program = await startProgram(chatOptions(sites, { fullSplash: true }));
  try {
    const page = await program.board();
    const frames = await page.evaluateHandle(() => {
      const times: number[] = [];
      requestAnimationFrame(function note() {
        times.push(performance.now());
        requestAnimationFrame(note);
      });
      return times;
    });
    if (sites.doubao.visits.length > 0) return Number.POSITIVE_INFINITY;
    let warm = false;
    const warmed = sites.doubao.run(() => document.title).finally(() => (warm = true));
    for (let stroke = 0; !warm; stroke++) {
      const y = 200 + 30 * (stroke % 20);
      await drag(
        page,
        Array.from({ length: 40 }, (_, at) => [200 + 6 * at, y + 20 * Math.sin(at / 3)] as const),
      );
    }
    await warmed;
    const times = await frames.jsonValue();
    return Math.max(...times.slice(1).map((time, index) => time - times[index]!));
  } finally {
    await program.stop();
    sites.close();
  }
}

export async function aiWindowFigures(): Promise<Figure[]> {
  const rounds: number[] = [];
  for (let round = 0; round < 3; round++) rounds.push(await longestFrame());
  // What else the machine does only ever adds.
  const value = Math.min(...rounds);
  return [
    { name: "writing while the AI window is warmed, the longest frame", value, unit: "ms", atMost: 50 },
  ];
}
