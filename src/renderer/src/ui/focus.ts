/*
 * Keeps the keyboard focus inside a modal element while it shows, and gives it back afterwards.
 *   const release = keepFocus(box);          // focuses the box
 *   const release = keepFocus(card, button); // focuses the button
 *   const release = offerFocus(card, button); // for what shows beside people's work: whoever types or answers there goes on
 *   release();
 */

const focusable = "button, input, select, textarea, a[href], [tabindex]:not([tabindex='-1'])";
const typed = "select, textarea, input:not([type=checkbox], [type=radio], [type=range])";
const boxes: HTMLElement[] = [];

/** The ring shows once the keyboard is used. */
const focus = (part: HTMLElement) => part.focus({ preventScroll: true, focusVisible: false });

const takerOf = (part: Element) => part.closest<HTMLElement>(`${focusable}, [tabindex]`);

export function keepFocus(box: HTMLElement, first: HTMLElement = box): () => void {
  const before = document.activeElement;
  if (boxes.length === 0) document.addEventListener("keydown", onTab, true);
  boxes.push(box);
  const releasePress = holdAtPress(box);
  focus(first);
  return () => {
    const index = boxes.indexOf(box);
    if (index < 0) return;
    const wasTop = index === boxes.length - 1;
    boxes.splice(index, 1);
    releasePress();
    if (boxes.length === 0) document.removeEventListener("keydown", onTab, true);
    if (wasTop && before instanceof HTMLElement) focus(before);
  };
}

export function offerFocus(box: HTMLElement, first: HTMLElement = box): () => void {
  const before = document.activeElement;
  const releasePress = holdAtPress(box);
  if (boxes.length === 0 && !before?.matches(typed)) focus(first);
  return () => {
    releasePress();
    if (box.contains(document.activeElement) && before instanceof HTMLElement) focus(before);
  };
}

/** A press where nothing takes the focus leaves it in the box. */
function holdAtPress(box: HTMLElement): () => void {
  const hold = (event: MouseEvent) => {
    const free = event.target instanceof Element && !takerOf(event.target);
    if (free && box.contains(document.activeElement)) event.preventDefault();
  };
  window.addEventListener("mousedown", hold, true);
  return () => window.removeEventListener("mousedown", hold, true);
}

/** As a mouse press does: what lies around the pressed part gets the focus, or nothing keeps it. */
export function takeFocus(part: Element): void {
  const taker = takerOf(part);
  if (taker) focus(taker);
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
