import { wait } from "../../../shared/wait.ts";
import { pleaseWait } from "../ui/waitCard.ts";

/** The files that the user has asked for and that are still being made or written. The exit waits for them. */
export interface FileWrites {
  /** What a write has come to; nothing when it fails, which is told meanwhile. The host ends a write that stands still. */
  during<Result>(write: Promise<Result>, tellFailure: () => Promise<void>): Promise<Result | undefined>;
  /** Settles when no file is under way; never fails. */
  done(): Promise<void>;
  /** Settles when somebody has read of every failure, and tells whether there was one; never fails. */
  told(): Promise<boolean>;
  /** Somebody asks for the next file meanwhile: tells for a moment that this one takes its time. */
  pressedAgain(): void;
}

/** People wait no longer than this for a file that they may give up. */
export const fileLimitMs = 60_000;
/** Long enough to be read. For all of an upload the card would lie over what people write. */
const tellingMs = 5000;

function createPending() {
  const pending = new Set<Promise<unknown>>();
  return {
    any: () => pending.size > 0,
    add<Work extends Promise<unknown>>(work: Work): Work {
      const end = () => pending.delete(work);
      pending.add(work);
      work.then(end, end);
      return work;
    },
    /** Settles when none is left, and tells whether there was one. */
    async none(): Promise<boolean> {
      const some = pending.size > 0;
      while (pending.size > 0) await Promise.allSettled(pending);
      return some;
    },
  };
}

export function createFileWrites(): FileWrites {
  const writing = createPending();
  const notices = createPending();
  return {
    during(write, tellFailure) {
      // Whoever waits for the write finds the notice.
      const outcome = write.catch(() => void notices.add(tellFailure()));
      writing.add(write);
      return outcome;
    },
    async done() {
      await writing.none();
    },
    told: notices.none,
    pressedAgain() {
      if (!writing.any()) return;
      pleaseWait(true, "file-wait");
      void Promise.race([writing.none(), wait(tellingMs)]).then(() => pleaseWait(false, "file-wait"));
    },
  };
}
