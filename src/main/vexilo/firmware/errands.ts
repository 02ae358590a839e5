// Follows frames through their restarts, of which one at a time may move.

import { wait } from "../../../shared/wait.ts";
import { type Frame, isOnItsWay, lost, unmovedMs } from "./frame.ts";
import { animateDetect, type Update } from "./progress.ts";
import { createSteps, type Errand, type StepHost, updateOf, type Wish } from "./steps.ts";

interface Followed extends Errand {
  following: Promise<void> | null;
}

const settleMs = 50;
const lookMs = 200;
/** Nobody waits for the frame any more, and people may be writing. */
const lookSeldomMs = 1000;
/** Two frames that restart at once could be taken for each other. */
const nextFrameMs = 60_000;

/** One that runs its application is at home. */
const isWanted = ({ wish, frame }: Errand) =>
  wish.is === "update" || (wish.is === "home" && frame.at !== "ready");

/** Whether others should wait for the frame, which soon is where it is wanted if it ever is. */
function isAwaited({ frame, wish, askedSince }: Errand, longestRestartMs?: number): boolean {
  const now = performance.now();
  if (wish.is === "nothing") return false;
  if (wish.is === "update" && wish.update.isFlashing) return true;
  if (frame.at === "bootloader") return askedSince === null || now - askedSince < unmovedMs;
  return isOnItsWay(frame, now, longestRestartMs);
}

export function createErrands(host: StepHost) {
  const { look, advance, giveUp } = createSteps(host);
  /** Only the first may move, and the others wait for it. */
  const underWay = new Set<Followed>();
  /** It stays after its update, since the next one may be for the same frame before that is connected again. */
  let current: Followed | null = null;

  const isFirst = (errand: Followed) => underWay.values().next().value === errand;

  /** A frame that needn't be waited for lets the next one move. */
  function stepAside(errand: Followed): void {
    if (!isFirst(errand) || underWay.size === 1 || isAwaited(errand, nextFrameMs)) return;
    underWay.delete(errand);
    if (errand.frame.at === "returning") {
      // It has left its bootloader, and an application that comes from now on may be the next one's.
      errand.frame = lost;
      giveUp(errand);
      errand.wish = { is: "nothing" };
      return;
    }
    // An update may take longer than any bootloader is asked in vain.
    if ([...underWay].some(updateOf)) errand.askedSince = null;
    underWay.add(errand);
  }

  async function step(errand: Followed): Promise<void> {
    const plugged = await host.frames.listPluggedIn();
    if (plugged && isWanted(errand)) {
      look(errand, plugged);
      // To connect one keeps it from being taken for another that somebody plugs in instead.
      if (isFirst(errand) || errand.frame.at === "ready") await advance(errand, plugged);
    }
    stepAside(errand);
    if (!isWanted(errand)) return;
    const update = updateOf(errand);
    if (update && !update.isFlashing) animateDetect(update);
    await wait(update || isAwaited(errand) ? lookMs : lookSeldomMs);
  }

  async function follow(errand: Followed): Promise<void> {
    while (isWanted(errand)) {
      await step(errand).catch((error) => {
        console.error("[firm]", error);
        giveUp(errand);
      });
    }
    underWay.delete(errand);
    errand.following = null;
    // Whatever is selected then, a later start needs to know nothing of it. At home it is only known by its id.
    const { frame, mcuId } = errand;
    const isOver = frame.at === "ready" ? !mcuId : frame.at === "connected" || frame.at === "lost";
    if (current === errand && isOver) current = null;
  }

  function pursue(errand: Followed, wish: Wish): void {
    updateOf(errand)?.stopped.abort();
    errand.wish = wish;
    errand.askedSince = null;
    if (!isWanted(errand)) return;
    underWay.add(errand);
    errand.following ??= follow(errand);
  }

  return {
    current: (): Errand | null => current,

    /** The frame of the update before is meant again, perhaps by another of its interfaces. */
    resume(update: Update, selection: string): void {
      if (!current) return;
      current.selection = selection;
      pursue(current, { is: "update", update });
    },

    /** Another frame than before is meant. */
    begin(update: Update, frame: Frame, selection: string): void {
      if (current) pursue(current, { is: "home" });
      current = { frame, wish: { is: "nothing" }, selection, askedSince: null, mcuId: null, following: null };
      pursue(current, { is: "update", update });
    },

    /** Nothing more is sent to the frame until it is clear what is wanted of it. */
    hold(): void {
      if (current) pursue(current, { is: "nothing" });
    },

    sendHome(): void {
      if (current) pursue(current, { is: "home" });
    },

    isFlashing: (): boolean => (current && updateOf(current)?.isFlashing) ?? false,

    /** A frame may still be on its way between bootloader and application. */
    isUnderWay: (): boolean => underWay.size > 0,

    /** Done when no frame is on its way that gets there soon. */
    async settle(longestMs: number): Promise<void> {
      const since = performance.now();
      for (;;) {
        const [first] = underWay;
        if (!first || !isAwaited(first) || performance.now() - since > longestMs) return;
        await wait(settleMs);
      }
    },

    /** A tool that was closed has no frame of the update before, unless that is still on its way. */
    forget(): void {
      if (!current?.following) current = null;
    },

    /** Leaves every frame where it is, and holds none. */
    async abandon(): Promise<void> {
      current = null;
      const followed = [...underWay].map((errand) => {
        pursue(errand, { is: "nothing" });
        return errand.following;
      });
      await Promise.all(followed);
    },
  };
}
