let covers = 0;

/**
 * Opens another window over this one and waits until it has closed; false when it didn't open. Both work on the same
 * frame, so this one takes no input meanwhile, from the press that opens the other.
 */
export async function coverWith(
  open: () => Promise<void>,
  onClosed: (listener: () => void) => () => void,
): Promise<boolean> {
  const { body, activeElement } = document;
  let stopListening = () => {};
  const closed = new Promise<void>((resolve) => {
    stopListening = onClosed(resolve);
  });
  covers++;
  body.inert = true;
  try {
    await open();
    await closed;
    return true;
  } catch {
    return false;
  } finally {
    stopListening();
    covers--;
    body.inert = covers > 0;
    if (activeElement instanceof HTMLElement)
      activeElement.focus({ preventScroll: true, focusVisible: false });
  }
}

/** An inert page still hears the keyboard. Installed before whatever else listens to it. */
export function ignoreKeysUnderCover(): void {
  const onKey = (event: KeyboardEvent) => {
    if (covers > 0) event.stopImmediatePropagation();
  };
  window.addEventListener("keydown", onKey, true);
}
