import { withTimeout } from "../../../shared/withTimeout.ts";

/** How long the exit waits for a slow USB stick. */
const writeLimitMs = 20_000;

/** The file that the user has asked for and that is still being made or written. The exit waits for it. */
export interface FileWrites {
  during<Result>(write: Promise<Result>): Promise<Result>;
  /** Settles when the file is written, or has had its time; never fails. */
  done(): Promise<unknown>;
}

export function createFileWrites(): FileWrites {
  let latest: Promise<unknown> = Promise.resolve();
  return {
    during(write) {
      latest = write;
      return write;
    },
    done: () => withTimeout(latest, writeLimitMs).catch(() => {}),
  };
}
