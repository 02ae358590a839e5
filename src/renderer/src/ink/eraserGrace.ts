/** How long after an eraser lifted the next contact still erases. */
const graceMs = 200;

interface EraserGrace {
  active(): boolean;
  arm(): void;
  clear(): void;
}

export function createEraserGrace(): EraserGrace {
  let until = 0;
  return {
    active: () => performance.now() < until,
    arm: () => {
      until = performance.now() + graceMs;
    },
    clear: () => {
      until = 0;
    },
  };
}
