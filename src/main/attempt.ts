/** Systems refuse some steps with a window, and it may have gone meanwhile; the other steps are still worth doing. */
export function attempt(...steps: (() => unknown)[]): void {
  for (const step of steps) {
    try {
      step();
    } catch {
      // On to the next.
    }
  }
}
