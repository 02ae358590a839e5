/** Whether people have entered something in any of these since the page was last asked to read. */
export type IsEntered = (...fields: EventTarget[]) => boolean;

/**
 * What a page reads of the frame, which may take seconds. What people enter meanwhile stands: `read` leaves it alone.
 *   const reading = createReading(async (isEntered) => { …; if (!isEntered(field)) field.value = answer.value; });
 *   reading.start();
 *   await reading.done();      // before anything is written that depends on it
 */
export function createReading(read: (isEntered: IsEntered) => Promise<void>) {
  let entered = new WeakSet<EventTarget>();
  let last = Promise.resolve();
  window.addEventListener("input", ({ target }) => target && entered.add(target), true);
  const isEntered: IsEntered = (...fields) => fields.some((field) => entered.has(field));

  return {
    start(): void {
      entered = new WeakSet();
      last = last.then(() => read(isEntered)).catch((error) => console.error("[frame] reading", error));
    },
    done: () => last,
  };
}
