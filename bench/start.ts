import { startProgram } from "../test/support/program.ts";
import type { Figure } from "./document.ts";

const rounds = 3;
/** The splash stays for two seconds and fades for one, however soon the board is ready. */
const splashMs = 3000;

/** From the start of the process, with the real splash, to a board that shows and takes ink. */
export async function startFigures(): Promise<Figure[]> {
  const figures: Figure[] = [];
  for (const edition of ["classroom", "meeting"] as const) {
    const installed = await startProgram({ edition, fullSplash: true });
    let [ready, shown] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
    let program = installed;
    try {
      await program.board();
      for (let round = 0; round < rounds; round++) {
        await program.quit();
        const start = Date.now();
        program = await installed.startAgain();
        const page = await program.board();
        shown = Math.min(shown, Date.now() - start);
        const loaded = await page.evaluate(() => {
          const [load] = performance.getEntriesByType("navigation");
          return performance.timeOrigin + load!.duration;
        });
        ready = Math.min(ready, loaded - start);
      }
    } finally {
      await program.stop();
    }
    figures.push(
      {
        name: `${edition}: the page is loaded behind the splash`,
        value: ready,
        unit: "ms",
        atMost: splashMs,
      },
      {
        name: `${edition}: the board shows and takes ink`,
        value: shown,
        unit: "ms",
        atMost: splashMs + 2500,
      },
    );
  }
  return figures;
}
