import type { FirmwareStatus } from "../../../shared/vexilo/firmware.ts";
import { wait } from "../../../shared/wait.ts";
import { isResting } from "./steps.ts";

const pollMs = 50;

type Request = () => Promise<FirmwareStatus>;

/** The host's update tells nothing by itself, so it is asked until it rests. */
export function createFollower(askStatus: Request, show: (status: FirmwareStatus) => void) {
  let current: object | null = null;

  return {
    isFollowing: () => current !== null,

    /** Begins with the answer to Start or Stop; what is still answered to an earlier one is dropped. */
    async follow(first: Request): Promise<void> {
      const turn = {};
      current = turn;
      for (let request = first; current === turn; request = askStatus) {
        const status = await request().catch((error) => console.warn("[firm] status", error));
        if (current !== turn) return;
        if (status && isResting(status)) current = null;
        if (status) show(status);
        if (current) await wait(pollMs);
      }
    },
  };
}
