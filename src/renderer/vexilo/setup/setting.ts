/** Something that is changed on the screen at once, and goes back when the frame doesn't take it. */
export function createSetting<Value>(initial: Value, show: (value: Value) => void) {
  let held = initial;
  let shown = initial;
  let underWay = 0;

  function present(value: Value): void {
    shown = value;
    show(value);
  }
  present(initial);

  return {
    shown: () => shown,

    /** What the frame was found to have. */
    take(value: Value): void {
      held = value;
      if (underWay === 0) present(value);
    },

    /** After several changes in quick order, the last one that the frame took stands. */
    async change(value: Value, write: (value: Value) => Promise<boolean>): Promise<void> {
      present(value);
      underWay++;
      if (await write(value)) held = value;
      if (--underWay === 0) present(held);
    },
  };
}
