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

const buttons = "label, [role=button], :is(button, input):enabled";
/** These take the browser's own taps. */
const fields = "select, textarea, input:not([type=checkbox], [type=radio])";

interface Press {
  button: Element;
  down: PointerEvent;
}

const presses = new Map<number, Press>();
let rolling: { list: Node | null; since: number } = { list: null, since: 0 };

const elementAt = ({ clientX, clientY }: PointerEvent) => document.elementFromPoint(clientX, clientY);

const buttonOf = (part: EventTarget | null) =>
  part instanceof Element && !part.closest(fields) ? part.closest(buttons) : null;

function press(down: PointerEvent): void {
  const button = down.pointerType === "mouse" || down.button !== 0 ? null : buttonOf(elementAt(down));
  if (!button) return;
  // What still holds the pointer gets its press, and the board would write under the button.
  if (!button.contains(down.target as Node)) down.stopPropagation();
  // A finger that halts a list presses nothing in it.
  if (rolling.list?.contains(button) && down.timeStamp - rolling.since < rollingMs) return;
  presses.set(down.pointerId, { button, down });
}

function lift(up: PointerEvent): void {
  const pressed = presses.get(up.pointerId);
  presses.delete(up.pointerId);
  const part = elementAt(up);
  if (!pressed || !part || buttonOf(part) !== pressed.button) return;
  const { down } = pressed;
  if (Math.hypot(up.clientX - down.clientX, up.clientY - down.clientY) > longestSlide) return;
  const mouse = { bubbles: true, cancelable: true, composed: true, clientX: up.clientX, clientY: up.clientY };
  // The focus moves before the click, so that what was typed is there when the button acts.
  if (!down.defaultPrevented && part.dispatchEvent(new MouseEvent("mousedown", mouse))) takeFocus(part);
  const { pointerId, pointerType } = up;
  part.dispatchEvent(new PointerEvent("click", { ...mouse, pointerId, pointerType }));
  // A pen that the system reports as a mouse gets the browser's as well.
  swallowClick();
}

window.addEventListener("pointerdown", press, true);
window.addEventListener("pointerup", lift, true);
window.addEventListener("pointercancel", ({ pointerId }) => presses.delete(pointerId), true);
window.addEventListener(
  "scroll",
  ({ target, timeStamp }) => {
    rolling = { list: target as Node, since: timeStamp };
  },
  true,
);
// Without this the browser presses again, whatever lies there by then.
window.addEventListener(
  "touchend",
  (event) => {
    if (event.cancelable && buttonOf(event.target)) event.preventDefault();
  },
  { capture: true, passive: false },
);
