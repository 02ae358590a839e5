/*
 * Tells of presses beside a panel; presses on what matches `except` do not count, such as the button that toggles it.
 *   onPressOutside([menu], "[data-command='more']", close);
 *   const forget = onPressOutside([trigger, list], "", close, "first");   // before any other handler
 *   onPressBeside(backdrop, dismiss);   // on the backdrop itself, not on the dialog in it
 */

export function onPressOutside(
  panels: readonly Element[],
  except: string,
  pressed: (event: PointerEvent) => void,
  turn: "first" | "last" = "last",
): () => void {
  const check = (event: PointerEvent) => {
    // The path as it was at the press: a handler may have rebuilt the panel since.
    const inside = event
      .composedPath()
      .some(
        (node) =>
          node instanceof Element && (panels.includes(node) || (except !== "" && node.matches(except))),
      );
    if (!inside) pressed(event);
  };
  const capture = turn === "first";
  window.addEventListener("pointerdown", check, capture);
  return () => window.removeEventListener("pointerdown", check, capture);
}

export function onPressBeside(backdrop: HTMLElement, pressed: () => void): void {
  backdrop.addEventListener("pointerdown", (event) => {
    if (event.target !== backdrop) return;
    swallowClick(event);
    pressed();
  });
}

/** For what acts before the pointer's click: that click still comes, and would press whatever lies there by then. */
export function swallowClick({ pointerId }: PointerEvent): void {
  const done = new AbortController();
  const { signal } = done;
  const swallow = (event: MouseEvent) => {
    // Perhaps no click comes, and the next one is a key's or another hand's.
    if ((event as PointerEvent).pointerId !== pointerId) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    done.abort();
  };
  window.addEventListener("click", swallow, { capture: true, signal });
  // The next press is meant for what it hits.
  window.addEventListener("pointerdown", () => done.abort(), { capture: true, signal });
}
