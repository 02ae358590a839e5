import type { StagePoint } from "../stage/stage.ts";

const HOLD_MS = 800;
export const STILL_TICK_MS = 20;
/** How far a held pointer may stray on either axis, in pixels. */
const SHAKE_MOUSE = 3;
export const SHAKE_TOUCH = 28;

export const shakeOf = (pointerType: string): number =>
  pointerType === "touch" || pointerType === "pen" ? SHAKE_TOUCH : SHAKE_MOUSE;

/** Follows one press, and says at each tick whether it has been still for long enough. */
export function watchStillness(start: StagePoint, shake: number) {
  let reference = start;
  let stillMs = 0;
  return (at: StagePoint): boolean => {
    if (Math.max(Math.abs(at.x - reference.x), Math.abs(at.y - reference.y)) > shake) {
      reference = at;
      stillMs = 0;
    } else {
      stillMs += STILL_TICK_MS;
    }
    return stillMs >= HOLD_MS;
  };
}
