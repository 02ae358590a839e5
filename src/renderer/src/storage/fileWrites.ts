/** The files that the user has asked for and that are still being made or written. The exit waits for them. */
export interface FileWrites {
  /** The host ends a write that stands still. What went wrong is told within this time. */
  during<Result>(write: Promise<Result>): Promise<Result>;
  /** Settles when no file is under way; never fails. */
  done(): Promise<void>;
}

export function createFileWrites(): FileWrites {
  const running = new Set<Promise<unknown>>();
  return {
    during(write) {
      running.add(write);
      return write.finally(() => running.delete(write));
    },
    async done() {
      while (running.size > 0) await Promise.allSettled(running);
    },
  };
}
