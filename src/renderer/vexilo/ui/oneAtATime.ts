/**
 * Gives what wraps actions that exclude each other: while the promise of one is open, a call of any does nothing.
 *   const alone = oneAtATime();
 *   button("vexilo.common.import", alone(importKeys)); button("vexilo.common.export", alone(exportKeys));
 */
export function oneAtATime() {
  let underWay = false;
  return <Args extends unknown[]>(action: (...args: Args) => unknown) =>
    async (...args: Args): Promise<void> => {
      if (underWay) return;
      underWay = true;
      try {
        await action(...args);
      } finally {
        underWay = false;
      }
    };
}
