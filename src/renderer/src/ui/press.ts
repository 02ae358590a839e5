/*
 * Every button listens for "click". For fingers and pens that click is made here, where they lift: the browser gives
 * none to a second finger, such as one beside a finger that writes, and none after a small slide.
 * A page imports this once, before all that listens for presses.
 */
import { takeFocus } from "./focus.ts";
import { swallowClick } from "./pressOutside.ts";

/** How far in px a finger or pen may slide on a button and still press it. */
const longestSlide = 18;
/** Time in ms for which a list that was just scrolled counts as rolling. */
const rollingMs = 100;
/** Time in ms from the first tap of a double tap to the second, at most. */
const secondTapMs = 250;

const buttons = "[role=button], :is(button, input):enabled";
/** These take the browser's own taps. */
const fields = "select, textarea, input:not([type=checkbox], [type=radio])";

interface Press {
  button: Element;
  down: PointerEvent;
  /** It touched what lies round the button, near enough for the browser to take it for a press there. */
  beside: boolean;
}

const presses = new Map<number, Press>();
/** The latest click on a button. */
let latest: { button: Element; click: MouseEvent } | undefined;
let rolling: { list: Node | null; since: number } = { list: null, since: 0 };

const elementAt = ({ clientX, clientY }: PointerEvent) => document.elementFromPoint(clientX, clientY);

/** A switch and its label are one button. */
const buttonOf = (part: EventTarget | null) =>
  part instanceof Element && !part.closest(fields) ? (part.closest("label") ?? part.closest(buttons)) : null;

const distance = (one: MouseEvent, other: MouseEvent) =>
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);

/** Whoever taps twice on a button that goes with the first tap doesn't mean the board beneath it. */
const isSecondTap = (down: PointerEvent) =>
  latest !== undefined &&
  !latest.button.checkVisibility() &&
  !buttonOf(down.target) &&
  down.timeStamp - latest.click.timeStamp < secondTapMs &&
  distance(down, latest.click) <= longestSlide;

function press(down: PointerEvent): void {
  if (isSecondTap(down)) {
    down.stopPropagation();
    // The focus stays where the first tap has brought it, as in a text.
    down.preventDefault();
    swallowClick(down);
    return;
  }
  if (down.pointerType === "mouse" || down.button !== 0) return;
  // A pen's press goes to what still holds the pen, and the board would write under the button.
  const part = elementAt(down);
  const button = buttonOf(down.pointerType === "touch" ? down.target : part);
  if (!button) return;
  if (!button.contains(down.target as Node)) down.stopPropagation();
  // A finger that halts a list presses nothing in it.
  if (rolling.list?.contains(button) && down.timeStamp - rolling.since < rollingMs) return;
  presses.set(down.pointerId, { button, down, beside: !button.contains(part) });
}

function lift(up: PointerEvent): void {
  const pressed = presses.get(up.pointerId);
  presses.delete(up.pointerId);
  if (!pressed) return;
  const { button, down, beside } = pressed;
  const part = beside ? button : elementAt(up);
  if (!part?.checkVisibility() || buttonOf(part) !== button) return;
  if (distance(up, down) > longestSlide) return;
  // Two fingers on one button are one press.
  for (const [id, other] of presses) if (other.button === button) presses.delete(id);
  const mouse = { bubbles: true, cancelable: true, composed: true, clientX: up.clientX, clientY: up.clientY };
  // The focus moves before the click, so that what was typed is there when the button acts.
  if (!down.defaultPrevented && part.dispatchEvent(new MouseEvent("mousedown", mouse))) takeFocus(part);
  const { pointerId, pointerType } = up;
  part.dispatchEvent(new PointerEvent("click", { ...mouse, pointerId, pointerType }));
  // A pen that the system reports as a mouse gets the browser's as well.
  swallowClick(up);
}

const keepFromBrowser = (event: Event) => {
  if (event.cancelable) event.preventDefault();
};

window.addEventListener("pointerdown", press, true);
window.addEventListener(
  "click",
  (click) => {
    const button = buttonOf(click.target);
    if (button) latest = { button, click };
  },
  true,
);
window.addEventListener("pointerup", lift, true);
window.addEventListener("pointercancel", ({ pointerId }) => presses.delete(pointerId), true);
window.addEventListener(
  "scroll",
  ({ target, timeStamp }) => {
    rolling = { list: target as Node, since: timeStamp };
  },
  true,
);
// Without this the browser presses again, whatever lies there by then. The window doesn't hear of the end on a button
// that its press has removed.
window.addEventListener(
  "touchstart",
  ({ target }) => {
    if (buttonOf(target)) target?.addEventListener("touchend", keepFromBrowser, { passive: false });
  },
  { capture: true, passive: true },
);
