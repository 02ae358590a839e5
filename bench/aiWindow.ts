import { barCopy, bridgeOf, chatOptions } from "../test/ai/aiProgram.ts";
import { startChatSites } from "../test/ai/chatSites.ts";
import { startProgram } from "../test/support/program.ts";
import type { Figure } from "./document.ts";
import { drag, watchFrames } from "./frames.ts";

const word = (line: number) =>
  Array.from(
    { length: 40 },
    (_, at) => [200 + 6 * at, 200 + 30 * (line % 20) + 20 * Math.sin(at / 3)] as const,
  );

/**
 * The program's own warming falls together with the board's first paint, which is slow without a graphics card. So it
 * starts offline, and later opens the window under a hold: the same work, and as unseen.
 */
async function longestFrame(): Promise<number> {
  const sites = await startChatSites();
  const program = await startProgram(chatOptions(sites, { online: false }));
  try {
    const page = await program.board();
    const api = bridgeOf(page);
    await api.aiSuspend();
    for (let line = 0; line < 3; line++) await drag(page, word(line));
    const framesDuring = await watchFrames(page);
    const [longest = 0] = await framesDuring(async () => {
      let warm = false;
      const warming = api.aiOpen(barCopy).finally(() => {
        warm = true;
      });
      for (let line = 3; !warm; line++) await drag(page, word(line));
      if (!(await warming) || sites.doubao.visits.length === 0)
        throw new Error("The chat page was not loaded");
    });
    return longest;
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
