import type { BoardFrame } from "../../../../shared/boards.ts";

/** Touches this soon after the question still belong to what was done before. */
const armMs = 250;

/** Finds out which board somebody touches. */
interface Identify {
  arm(done: (deviceIndex: number) => void): void;
  disarm(): void;
  armed(): boolean;
  /** A touch counts when it lands, not when it was already there. */
  frame(frame: BoardFrame): void;
}

export function createIdentify(): Identify {
  let done: ((deviceIndex: number) => void) | undefined;
  let liveFrom = 0;
  let touched = new Set<number>();

  return {
    arm(next) {
      done = next;
      liveFrom = performance.now() + armMs;
      touched = new Set();
    },
    disarm() {
      done = undefined;
    },
    armed: () => done !== undefined,
    frame({ deviceIndex, points }) {
      const pressed = points.some((point) => point.pressed);
      const lands = pressed && !touched.has(deviceIndex);
      if (pressed) touched.add(deviceIndex);
      else touched.delete(deviceIndex);
      if (!done || !lands || performance.now() < liveFrom) return;
      const answer = done;
      done = undefined;
      answer(deviceIndex);
    },
  };
}
