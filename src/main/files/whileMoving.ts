/** A slow USB stick rests for some seconds now and then; one that takes nothing for so long is dead or pulled out. */
const standstillSeconds = 30;

/**
 * The outcome of work on a file, however long that takes, as long as it tells by `moved` that it gets on. After a
 * standstill this fails, and so does `moved` when the drive wakes up after all.
 */
export function whileMoving<Result>(work: (moved: () => void) => Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    // Counted, since a computer that was asleep would find a time long over.
    let still = 0;
    const watch = setInterval(() => {
      if (++still < standstillSeconds) return;
      clearInterval(watch);
      reject(new Error("The drive doesn't answer"));
    }, 1000);
    function moved(): void {
      if (still >= standstillSeconds) throw new Error("Given up");
      still = 0;
    }
    work(moved)
      .then(resolve, reject)
      .finally(() => clearInterval(watch));
  });
}
