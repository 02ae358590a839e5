/**
 * The boards that have only just come. A hand that lies on one then has not landed: it rested there while the cable
 * was loose, and must not begin to erase.
 */
interface FreshBoards {
  /** After every change of the boards, with those that are there. */
  note(deviceIndexes: readonly number[]): void;
  has(deviceIndex: number): boolean;
}

/** A board reports what lies on it at once. */
const freshMs = 200;

export function createFreshBoards(now = () => performance.now()): FreshBoards {
  let since = new Map<number, number>();
  return {
    note(deviceIndexes) {
      since = new Map(deviceIndexes.map((index) => [index, since.get(index) ?? now()]));
    },
    has: (deviceIndex) => now() - (since.get(deviceIndex) ?? Number.NEGATIVE_INFINITY) < freshMs,
  };
}
