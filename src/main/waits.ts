import { wait } from "../shared/wait.ts";

/** The outcome of work that is under way, or a failure as soon as the signal comes; the work itself runs on. */
export function before<Result>(signal: AbortSignal, work: Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(signal.reason);
    work.then(resolve, reject).finally(() => signal.removeEventListener("abort", giveUp));
    if (signal.aborted) giveUp();
    else signal.addEventListener("abort", giveUp);
  });
}

/** Waits for the work, but no longer than until the signal; tells whether the work was done without failing. */
export const doneBefore = (signal: AbortSignal, work: Promise<unknown>): Promise<boolean> =>
  before(signal, work).then(
    () => true,
    () => false,
  );

export const pause = (ms: number, signal: AbortSignal): Promise<void> => before(signal, wait(ms));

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
