import type { ShareMode } from "../../shared/config.ts";
import { createJobQueue } from "../../shared/jobQueue.ts";
import type { LinkFailure, LinkResult } from "../../shared/phone.ts";

/** What phones can reach, with all that belongs to it: token, page, server or session. */
export interface Link {
  url: string;
  /** Never fails, and takes a few seconds at most. */
  close(): Promise<void>;
}

/** Makes a link. `turn` aborts with the next start or stop, and whatever is waited for must give up then. */
export type OpenLink<Open extends Link> = (turn: AbortSignal) => Promise<Open | LinkFailure>;

/** Keeps the one link of a service. Of starts and stops that overlap the last one wins, and the others leave nothing. */
export function createOneLink<Open extends Link>() {
  const inOrder = createJobQueue();
  let latest = new AbortController();
  let current: Open | undefined;

  /** Settles once the link is closed and every earlier start has undone what it made. */
  function stop(): Promise<void> {
    latest.abort();
    const closing = current?.close();
    current = undefined;
    return inOrder(() => closing);
  }

  function start(mode: ShareMode, open: OpenLink<Open>): Promise<LinkResult> {
    void stop();
    latest = new AbortController();
    const turn = latest.signal;
    const overtaken = { ok: false, reason: mode === "lan" ? "lan" : "unreachable" } as const;
    return inOrder(async () => {
      if (turn.aborted) return overtaken;
      const link = await open(turn);
      if (typeof link === "string") return turn.aborted ? overtaken : { ok: false, reason: link };
      if (turn.aborted) {
        await link.close();
        return overtaken;
      }
      current = link;
      return { ok: true, url: link.url };
    });
  }

  return { start, stop, current: () => current };
}
