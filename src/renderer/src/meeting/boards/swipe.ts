import type { Point } from "../../document/document.ts";

/** The least way up or down that turns a page, in dip. */
const swipeMin = 120;
/** A finger that was not heard of for so many ms has lost its swipe. */
const swipeStale = 400;

/** Follows one finger at a time. */
interface Swipe {
  /** Answers the turn when the finger lifts after a swipe: back for one upward, on for one downward. */
  note(key: string, at: Point, pressed: boolean): -1 | 1 | undefined;
  /** Forgets the finger if its key begins so. */
  forget(keyStart?: string): void;
}

export function createSwipe(now = () => performance.now()): Swipe {
  let swipe: { key: string; from: Point; heard: number } | undefined;
  return {
    note(key, at, pressed) {
      if (pressed) {
        if (!swipe || now() - swipe.heard > swipeStale) swipe = { key, from: at, heard: 0 };
        if (swipe.key === key) swipe.heard = now();
        return undefined;
      }
      if (swipe?.key !== key) return undefined;
      const [dx, dy] = [at.x - swipe.from.x, at.y - swipe.from.y];
      swipe = undefined;
      if (Math.abs(dy) < Math.max(swipeMin, Math.abs(dx))) return undefined;
      return dy < 0 ? -1 : 1;
    },
    forget(keyStart = "") {
      if (swipe?.key.startsWith(keyStart)) swipe = undefined;
    },
  };
}
