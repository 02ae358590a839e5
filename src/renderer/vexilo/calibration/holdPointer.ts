import { isOnButton, type Stage, type StagePoint } from "../stage/stage.ts";
import { STILL_TICK_MS, shakeOf, watchStillness } from "./stillness.ts";

interface HoldOptions {
  /** Called once for a press, and never while an earlier call is under way. */
  onHold(at: StagePoint): void | Promise<void>;
  /** A still press elsewhere stays armed. */
  where?(at: StagePoint): boolean;
  /** For every kind of pointer alike. */
  shake?: number;
}

/** Turns a pointer that is held still on the stage into a call. The last press is the one that counts. */
export function attachHoldPointer(stage: Stage, { onHold, where, shake }: HoldOptions) {
  const listening = new AbortController();
  const { signal } = listening;
  const root = stage.element;
  let press: { id: number; at: StagePoint; isStill: (at: StagePoint) => boolean } | null = null;
  let busy = false;

  function release(): void {
    const id = press?.id;
    press = null;
    if (id !== undefined && root.hasPointerCapture(id)) root.releasePointerCapture(id);
  }

  function onDown(event: PointerEvent): void {
    if (isOnButton(event)) return;
    event.preventDefault();
    release();
    const at = stage.pointOf(event);
    press = { id: event.pointerId, at, isStill: watchStillness(at, shake ?? shakeOf(event.pointerType)) };
    try {
      root.setPointerCapture(event.pointerId);
    } catch {
      // The pointer has gone already; the window hears of that too.
    }
  }

  function onMove(event: PointerEvent): void {
    if (event.pointerId === press?.id) press.at = stage.pointOf(event);
  }

  function onUp(event: PointerEvent): void {
    if (event.pointerId === press?.id) release();
  }

  async function tick(): Promise<void> {
    if (!press || busy || !press.isStill(press.at) || where?.(press.at) === false) return;
    const { at } = press;
    release();
    busy = true;
    try {
      await onHold(at);
    } finally {
      busy = false;
    }
  }

  root.addEventListener("pointerdown", onDown, { signal });
  root.addEventListener("pointermove", onMove, { signal });
  root.addEventListener("lostpointercapture", onUp, { signal });
  window.addEventListener("pointerup", onUp, { signal });
  window.addEventListener("pointercancel", onUp, { signal });
  const timer = setInterval(() => void tick(), STILL_TICK_MS);

  return {
    /** The pointer that is down takes no point. */
    release,
    dispose(): void {
      clearInterval(timer);
      listening.abort();
      release();
    },
  };
}
