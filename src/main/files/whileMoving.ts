/** A slow USB stick rests for some seconds now and then; one that takes nothing for so long is dead or pulled out. */
const standstillSeconds = 30;

interface Progress {
  /** Another step is done, and the next may take longer than others. Fails once the work has been given up. */
  moved(nextSeconds?: number): void;
  /** The drive woke up after somebody was told that this failed. */
  givenUp(): boolean;
}

/**
 * Folders whose drive has yet to come back from work that was given up. Each further call would take one more of the few
 * threads that all files share, until nothing could be stored on any drive.
 */
const hanging = new Set<string>();

/**
 * The outcome of work on a file in that folder, however long that takes, as long as it tells that it gets on. Fails after a
 * standstill.
 */
export function whileMoving<Result>(
  folder: string,
  work: (progress: Progress) => Promise<Result>,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    if (hanging.has(folder)) throw new Error("The drive still doesn't answer");
    // Counted, since a computer that was asleep would find a time long over.
    let left = standstillSeconds;
    const givenUp = () => left <= 0;
    const watch = setInterval(() => {
      if (--left > 0) return;
      clearInterval(watch);
      hanging.add(folder);
      reject(new Error("The drive doesn't answer"));
    }, 1000);
    function moved(nextSeconds = 0): void {
      if (givenUp()) throw new Error("Given up");
      left = Math.max(standstillSeconds, nextSeconds);
    }
    work({ moved, givenUp })
      .then(resolve, reject)
      .finally(() => {
        clearInterval(watch);
        hanging.delete(folder);
      });
  });
}
