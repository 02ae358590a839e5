/** Waits for the work, but no longer than until the signal; tells whether the work was done without failing. */
export function doneBefore(signal: AbortSignal, work: Promise<unknown>): Promise<boolean> {
  return new Promise((resolve) => {
    const giveUp = () => settle(false);
    function settle(done: boolean): void {
      signal.removeEventListener("abort", giveUp);
      resolve(done);
    }
    work.then(() => settle(true), giveUp);
    if (signal.aborted) giveUp();
    else signal.addEventListener("abort", giveUp);
  });
}

/** Gives the work a signal that aborts when it has taken too long, or with the given one. */
export async function withTimeLimit<Result>(
  ms: number,
  work: (signal: AbortSignal) => Promise<Result>,
  outer?: AbortSignal,
): Promise<Result> {
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), ms);
  try {
    return await work(outer ? AbortSignal.any([outer, limit.signal]) : limit.signal);
  } finally {
    clearTimeout(timer);
  }
}

export const doneWithin = (ms: number, work: Promise<unknown>): Promise<boolean> =>
  withTimeLimit(ms, (signal) => doneBefore(signal, work));
