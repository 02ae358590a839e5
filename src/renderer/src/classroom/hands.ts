/** Whoever has lifted the pen for so many ms may still be in the middle of it. */
const pauseMs = 5000;

/**
 * The hands at the screen. While they are at work on the board, what others do must neither take the tool out of them
 * nor move the board under them.
 */
interface Hands {
  /** Whether a hand is on the board or an instrument there, or was a moment ago. */
  atWork(): boolean;
  /** Somebody has taken up a tool, and is about to use it. */
  takeUp(): void;
}

export function watchHands(): Hands {
  const down = new Set<number>();
  let since = Number.NEGATIVE_INFINITY;

  function takeUp(): void {
    since = performance.now();
  }

  function lift({ pointerId }: PointerEvent): void {
    if (down.delete(pointerId)) takeUp();
  }

  const onBoard = (part: EventTarget | null) => part instanceof Element && part.closest(".layer") !== null;

  // Before anybody on the way keeps the event to himself.
  window.addEventListener("pointerdown", (event) => onBoard(event.target) && down.add(event.pointerId), true);
  window.addEventListener("pointerup", lift, true);
  window.addEventListener("pointercancel", lift, true);

  return { atWork: () => down.size > 0 || performance.now() - since < pauseMs, takeUp };
}
