import { labelOf } from "./elements.ts";
import { sendLabels } from "./signs.ts";

/** A page that hung doesn't hear that the program has given up. */
const longestMs = 30_000;

const sends = (button: HTMLElement) =>
  button.dataset.chatAction === "send" || sendLabels.includes(labelOf(button));

/**
 * While a question is put into the input, a person's press on Send would take its words alone and leave its picture to the
 * next one. It does nothing, since all goes out by itself. Whoever writes on in the question has taken it over.
 */
export function holdSend(input: HTMLElement, until: AbortSignal): void {
  const takenOver = new AbortController();
  const signal = AbortSignal.any([until, takenOver.signal, AbortSignal.timeout(longestMs)]);
  const options = { capture: true, signal };
  const isInside = ({ target }: Event) => target instanceof Node && input.contains(target);

  function hold(event: Event): void {
    if (!event.isTrusted) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  function onMouse(event: Event): void {
    const button = event.target instanceof Element && event.target.closest("button");
    if (button && sends(button)) hold(event);
  }
  function onKey(event: KeyboardEvent): void {
    if (event.key === "Enter" && !event.shiftKey && !event.isComposing && isInside(event)) hold(event);
  }
  function onInput(event: InputEvent): void {
    if (event.isTrusted && event.inputType !== "insertFromPaste" && isInside(event)) takenOver.abort();
  }
  // The button would take the focus, and with it the picture.
  addEventListener("mousedown", onMouse, options);
  addEventListener("click", onMouse, options);
  addEventListener("keydown", onKey, options);
  addEventListener("beforeinput", onInput, options);
}
