/** Whoever did something so many ms ago may still be in the middle of it. */
const pauseMs = 5000;

/** The board with its instruments, and the text that is typed on it. */
const board = ".layer, #page-text-edit";
const secondBoard = ".sub-board-ink";

/**
 * The hands at the screen. While they are at work, what others do must neither take the tool out of them nor move the
 * board under them. What counts is the last thing that they did: nobody may ever hear of a finger's lift.
 */
interface Hands {
  atWork(): boolean;
  /** The same without those on the second board, which lies still whatever the first one shows. */
  onBoard(): boolean;
  /** Somebody has taken up a tool, and is about to use it. */
  takeUp(): void;
}

export function watchHands(): Hands {
  let onBoard = Number.NEGATIVE_INFINITY;
  let onSecond = Number.NEGATIVE_INFINITY;
  const lately = (time: number) => performance.now() - time < pauseMs;

  function takeUp(): void {
    onBoard = performance.now();
  }

  function note({ target }: Event): void {
    if (!(target instanceof Element)) return;
    if (target.closest(board)) takeUp();
    else if (target.closest(secondBoard)) onSecond = performance.now();
  }

  // Before anybody on the way keeps the event to himself.
  for (const type of ["pointerdown", "pointerup", "input"]) window.addEventListener(type, note, true);
  window.addEventListener("pointermove", (event) => event.buttons !== 0 && note(event), true);

  return {
    atWork: () => lately(Math.max(onBoard, onSecond)),
    onBoard: () => lately(onBoard),
    takeUp,
  };
}
