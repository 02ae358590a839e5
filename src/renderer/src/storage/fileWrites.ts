import { wait } from "../../../shared/wait.ts";
import { text } from "../language.ts";
import { ask } from "../ui/prompt.ts";

/** The files that the user has asked for and that are still being made or written. The exit waits for them. */
export interface FileWrites {
  /** The host ends a write that stands still. What went wrong is told within this time. */
  during<Result>(write: Promise<Result>): Promise<Result>;
  /** Settles when no file is under way; never fails. */
  done(): Promise<void>;
  /** Somebody asks for the next file meanwhile: tells that this one takes its time, until it is written. */
  pressedAgain(): Promise<void>;
}

/** Most files are there before somebody could read that they aren't. */
const quickMs = 1000;

export function createFileWrites(): FileWrites {
  const running = new Set<Promise<unknown>>();
  let telling = false;

  async function done(): Promise<void> {
    while (running.size > 0) await Promise.allSettled(running);
  }

  return {
    during(write) {
      running.add(write);
      return write.finally(() => running.delete(write));
    },
    done,
    async pressedAgain() {
      if (telling) return;
      telling = true;
      await Promise.race([done(), wait(quickMs)]);
      if (running.size > 0) {
        await ask({
          title: text("app.name"),
          body: text("message.sharing"),
          choices: [{ id: "ok", label: text("common.ok") }],
          bind: (finish) => void done().then(() => finish("ok")),
        });
      }
      telling = false;
    },
  };
}
