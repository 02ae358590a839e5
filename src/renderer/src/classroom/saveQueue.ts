import type { AppConfig } from "../../../shared/config.ts";

type Patch = Partial<AppConfig>;

export interface SaveQueue {
  /** Sends the changed settings soon, together with others that follow. */
  persist(patch: Patch): void;
  /** Sends what is pending now; done when the host has everything. */
  flush(): Promise<void>;
}

const settleMs = 200;

export function createSaveQueue(save: (patch: Patch) => Promise<unknown>): SaveQueue {
  let pending: Patch = {};
  let sent: Promise<unknown> = Promise.resolve();
  let timer: ReturnType<typeof setTimeout> | undefined;

  async function flush(): Promise<void> {
    clearTimeout(timer);
    const patch = pending;
    pending = {};
    // The page lives by its own values, so a failed save costs nothing until the next start.
    if (Object.keys(patch).length > 0) sent = Promise.allSettled([sent, save(patch)]);
    await sent;
  }

  return {
    persist(patch) {
      pending = { ...pending, ...patch };
      clearTimeout(timer);
      timer = setTimeout(flush, settleMs);
    },
    flush,
  };
}
