import type { Point } from "../../document/document.ts";

/** The least way up or down that turns a page, in dip. */
const swipeMin = 120;
/** A finger that was not heard of for so many ms has lost its swipe. */
const swipeStale = 400;

/** Follows one finger at a time. */
interface Swipe {
  follow(key: string, at: Point): void;
  /** Answers the turn if that was a swipe: back for one upward, on for one downward. */
  lift(key: string, at: Point): -1 | 1 | undefined;
  forget(key: string): void;
}

export function createSwipe(now = () => performance.now()): Swipe {
  let swipe: { key: string; from: Point; heard: number } | undefined;
  return {
    follow(key, at) {
      if (!swipe || now() - swipe.heard > swipeStale) swipe = { key, from: at, heard: 0 };
      if (swipe.key === key) swipe.heard = now();
    },
    lift(key, at) {
      if (swipe?.key !== key) return undefined;
      const [dx, dy] = [at.x - swipe.from.x, at.y - swipe.from.y];
      swipe = undefined;
      if (Math.abs(dy) < Math.max(swipeMin, Math.abs(dx))) return undefined;
      return dy < 0 ? -1 : 1;
    },
    forget(key) {
      if (swipe?.key === key) swipe = undefined;
    },
  };
}
