/** How long after an eraser lifted whatever lands still erases. */
const graceMs = 200;

interface EraserGrace {
  active(): boolean;
  /** Only for what erases by its size, or quick strokes would prolong the time for each other. */
  arm(): void;
}

export function createEraserGrace(): EraserGrace {
  let until = 0;
  return {
    active: () => performance.now() < until,
    arm: () => {
      until = performance.now() + graceMs;
    },
  };
}
