import { wait } from "../shared/wait.ts";

const mostWaits = 5;

/**
 * Waits until the page has been free for so long: one that was busy meanwhile first has to hear what the host has said
 * since, as that a question was given up. A page that is always busy gets its turn too.
 */
export async function calm(ms: number): Promise<void> {
  for (let waits = 0, late = true; late && waits < mostWaits; waits++) {
    const start = performance.now();
    await wait(ms);
    late = performance.now() - start > 2 * ms;
  }
}
