// What is worked out from several readings of the lamps.

const MAX_AVERAGE_NO = 4;
const readingsPerFluctuation = 8;

/** Smooths one side's noise, but lets a real change through at once: one of a quarter of `minAdc` or more. */
export function createAverage(lampNo: number, minAdc: number) {
  let history: number[][] = [];
  return (values: number[]): number[] => {
    if (values.length !== lampNo) return values;
    if (history.length === 0) history = Array.from({ length: MAX_AVERAGE_NO }, () => values);
    const earlier = history.slice(1);
    const smoothed = values.map((value, i) => {
      const average = Math.trunc(earlier.reduce((sum, past) => sum + past[i]!, value) / MAX_AVERAGE_NO);
      return Math.abs(value - average) < minAdc / 4 ? average : value;
    });
    history = [...earlier, smoothed];
    return smoothed;
  };
}

function createSpread() {
  let low: readonly number[] = [];
  let high: readonly number[] = [];
  function restart(values: readonly number[]): void {
    if (values.length > 0) [low, high] = [values, values];
  }
  return {
    restart,
    spread: () => high.map((value, i) => value - low[i]!),
    widen(values: readonly number[]): "empty" | "reset" | "ready" {
      if (values.length === 0) return "empty";
      if (values.length !== low.length) {
        restart(values);
        return "reset";
      }
      low = low.map((value, i) => Math.min(value, values[i]!));
      high = high.map((value, i) => Math.max(value, values[i]!));
      return "ready";
    },
  };
}

/** Answers how far each lamp has swung, every eighth reading; each window begins with the last one's end. */
export function createFluctuation() {
  const [x, y] = [createSpread(), createSpread()];
  let count = 0;
  return (valueX: readonly number[], valueY: readonly number[]) => {
    const sides = [x.widen(valueX), y.widen(valueY)];
    if (sides.includes("reset")) count = 0;
    else if (sides.includes("ready")) count += 1;
    if (count < readingsPerFluctuation) return null;
    const swings = { fluctuationX: x.spread(), fluctuationY: y.spread() };
    x.restart(valueX);
    y.restart(valueY);
    count = 0;
    return swings;
  };
}
