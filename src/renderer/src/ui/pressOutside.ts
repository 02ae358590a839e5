/*
 * Tells of presses beside a panel; presses on what matches `except` do not count, such as the button that toggles it.
 *   onPressOutside([menu], "[data-command='more']", close);
 *   const forget = onPressOutside([trigger, list], "", close, "first");   // before any other handler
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
