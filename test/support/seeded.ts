const modulus = 2_147_483_647;

/** Numbers that look random and are the same in every run. */
export function seededNumbers(seed: number) {
  let state = seed;
  function next(): number {
    state = (state * 48_271) % modulus;
    return state;
  }
  return {
    below: (limit: number) => next() % limit,
    pick: <Item>(items: readonly Item[]): Item => items[next() % items.length]!,
    /** Between -1 and 1. */
    noise: () => (next() / modulus) * 2 - 1,
  };
}
