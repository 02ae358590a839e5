import { wait } from "../../shared/wait.ts";

/** Whether a flow is still wanted; it asks again after every step that it waited for. */
export type Wanted = () => boolean;

interface ActiveSend {
  wanted: Wanted;
  cancel(): void;
}

const sliceMs = 100;

/** Waits, but no longer than it is wanted, and says whether it still is. */
export async function hold(ms: number, wanted: Wanted): Promise<boolean> {
  const end = performance.now() + ms;
  for (let left = ms; left > 0 && wanted(); left = end - performance.now()) {
    await wait(Math.min(left, sliceMs));
  }
  return wanted();
}

/** The outcome of work under way, or a failure as soon as nobody wants it any more; the work itself runs on. */
export async function whileWanted<Result>(work: Promise<Result>, wanted: Wanted): Promise<Result> {
  let open = true;
  async function giveUp(): Promise<never> {
    while (await hold(sliceMs, () => open && wanted()));
    throw new Error("No longer wanted");
  }
  try {
    return await Promise.race([work, giveUp()]);
  } finally {
    open = false;
  }
}

export type Work = ReturnType<typeof createWork>;

/** What outdates running work: another chat page, a newer explain, a cancel, the end of the program. */
export function createWork(running: Wanted) {
  const generations = { portal: 0, explain: 0, notes: 0 };
  type Kind = keyof typeof generations;
  let activeSend: ActiveSend | null = null;

  function wantedAs(kind: Kind): Wanted {
    const noted = generations[kind];
    return () => noted === generations[kind] && running();
  }

  function outdate(...kinds: Kind[]): void {
    for (const kind of kinds) generations[kind] += 1;
    if (activeSend && !activeSend.wanted()) activeSend.cancel();
  }

  return {
    invalidatePortal: () => outdate("portal", "explain"),
    /** Wanted until the chat page is changed for another. */
    onThisPortal: () => wantedAs("portal"),

    /** Outdates every explain so far; the answer is the test of the next one. */
    invalidateExplain(): Wanted {
      outdate("explain");
      return wantedAs("explain");
    },

    cancelNotes: () => outdate("notes"),
    asNotes: () => wantedAs("notes"),

    /** However it ends, the page drops a send that is still prepared. */
    async sending(send: ActiveSend, steps: () => Promise<boolean>): Promise<boolean> {
      activeSend = send;
      try {
        return await steps();
      } finally {
        activeSend = null;
        send.cancel();
      }
    },
  };
}
