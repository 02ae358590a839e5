/** Runs jobs one after another in arrival order; a failed job fails its caller and lets the next one run. */
export function createJobQueue(): <T>(job: () => Promise<T> | T) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve();
  return (job) => {
    const run = last.then(job);
    last = run.catch(() => {});
    return run;
  };
}
