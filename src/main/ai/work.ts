import { wait } from "../../shared/wait.ts";

/** Whether a flow is still wanted; it asks again after every step that it waited for. */
export type Wanted = () => boolean;

interface ActiveSend {
  /** Part of the meeting's explain, which a newer one cancels. */
  meeting: boolean;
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

export type Work = ReturnType<typeof createWork>;

/** What outdates running work: another chat page, a newer explain, the end of the program. */
export function createWork(running: Wanted) {
  let portalGen = 0;
  let explainGen = 0;
  let activeSend: ActiveSend | null = null;

  function invalidatePortal(): void {
    portalGen += 1;
    explainGen += 1;
    activeSend?.cancel();
  }

  return {
    invalidatePortal,

    /** Wanted until the chat page is changed for another. */
    onThisPortal(): Wanted {
      const noted = portalGen;
      return () => noted === portalGen && running();
    },

    /** Outdates every explain so far; the answer is the test of the next one. */
    invalidateExplain(): Wanted {
      if (activeSend?.meeting) activeSend.cancel();
      explainGen += 1;
      const noted = explainGen;
      return () => noted === explainGen && running();
    },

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
