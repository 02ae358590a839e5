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
  let sent = Promise.resolve();
  let timer: ReturnType<typeof setTimeout> | undefined;

  async function send(): Promise<void> {
    const patch = pending;
    if (Object.keys(patch).length === 0) return;
    pending = {};
    try {
      await save(patch);
    } catch {
      // The page lives by its own values, so this may as well go with the next change.
      pending = { ...patch, ...pending };
    }
  }

  async function flush(): Promise<void> {
    clearTimeout(timer);
    sent = sent.then(send);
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
