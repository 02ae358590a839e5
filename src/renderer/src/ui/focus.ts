/*
 * Keeps the keyboard focus inside a modal element while it shows, and gives it back afterwards.
 *   const release = keepFocus(box);          // focuses the box
 *   const release = keepFocus(card, button); // focuses the button
 *   release();
 */

const focusable = "button, input, select, textarea, a[href], [tabindex]:not([tabindex='-1'])";
const boxes: HTMLElement[] = [];

export function keepFocus(box: HTMLElement, first: HTMLElement = box): () => void {
  const before = document.activeElement;
  if (boxes.length === 0) document.addEventListener("keydown", onTab, true);
  boxes.push(box);
  // The ring shows once the keyboard is used.
  first.focus({ preventScroll: true, focusVisible: false });
  return () => {
    const index = boxes.indexOf(box);
    if (index < 0) return;
    const wasTop = index === boxes.length - 1;
    boxes.splice(index, 1);
    if (boxes.length === 0) document.removeEventListener("keydown", onTab, true);
    if (wasTop && before instanceof HTMLElement) before.focus({ preventScroll: true, focusVisible: false });
  };
}

/** As a mouse press does: what lies around the pressed part gets the focus, or nothing keeps it. */
export function takeFocus(part: Element): void {
  const taker = part.closest<HTMLElement>(`${focusable}, [tabindex]`);
  if (taker) taker.focus({ preventScroll: true, focusVisible: false });
  else if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

function onTab(event: KeyboardEvent): void {
  const box = boxes.at(-1);
  if (event.key !== "Tab" || !box) return;
  const stops = [...box.querySelectorAll<HTMLElement>(focusable)].filter(
    (stop) => !stop.matches(":disabled") && stop.checkVisibility(),
  );
  const [first, last] = [stops[0], stops.at(-1)];
  const current = document.activeElement;
  const outside = !box.contains(current) || current === box;
  if (event.shiftKey && (outside || current === first)) go(event, last);
  else if (!event.shiftKey && (outside || current === last)) go(event, first);
}

function go(event: KeyboardEvent, stop: HTMLElement | undefined): void {
  event.preventDefault();
  stop?.focus();
}
