// What is done with a frame at each place, until it is where somebody wants it.

import { wait } from "../../../shared/wait.ts";
import type { CommandLink, DeviceLink } from "../device/link.ts";
import type { Frames, PluggedIn } from "../device/listing.ts";
import { createTactraBL, type TactraBL } from "./bootloader.ts";
import {
  announced,
  answered,
  type Connected,
  connectedFrame,
  type Frame,
  type InBootloader,
  isAway,
  isOnItsWay,
  lost,
  mayGoHome,
  type Overdue,
  type Ready,
  restarting,
  returning,
  seen,
  withinReach,
  written,
} from "./frame.ts";
import { RESULT } from "./image.ts";
import {
  checkFile,
  countRestart,
  endComplete,
  endUnreached,
  flash,
  showAway,
  startAnew,
  type Update,
} from "./progress.ts";

export interface StepHost {
  frames: Pick<Frames, "createHidLink" | "listPluggedIn">;
  /** Connects the frame that has one of these paths, if it answers, and with this id if one is given. */
  connectAt(paths: string[], mcuId: string | null): Promise<CommandLink | null>;
  /** The connected frame's. */
  mcuId(): string | null;
  selectedPath(): string;
  select(path: string): void;
}

/** What is wanted of a frame: new firmware, its way back to its application, or nothing. */
export type Wish = { is: "update"; update: Update } | { is: "home" } | { is: "nothing" };

export interface Errand {
  frame: Frame;
  wish: Wish;
  /** What is selected for as long as this frame is. */
  selection: string;
  /** Since when its bootloader is asked in vain. */
  askedSince: number | null;
  /** Known once it was connected. It tells the frame from another that has come to its place. */
  mcuId: string | null;
}

const restartMs = 50;
const jumpResends = 2;
/** A bootloader that stays silent for longer never answers. */
const deafMs = 20_000;

export const updateOf = ({ wish }: Errand): Update | null => (wish.is === "update" ? wish.update : null);

export function createSteps({ frames, connectAt, mcuId, selectedPath, select }: StepHost) {
  /** A frame that comes back stays the selected one. */
  function look(errand: Errand, plugged: PluggedIn[]): void {
    const { frame, selection } = errand;
    errand.frame = seen(frame, plugged, performance.now());
    if (frame.at !== "returning" || errand.frame.at !== "ready") return;
    const selected = selectedPath();
    const wasItself = selected === selection || frame.left.some(({ path }) => path === selected);
    if (!wasItself || plugged.some(({ path }) => path === selected)) return;
    errand.selection = errand.frame.interfaces[0]?.path ?? selection;
    select(errand.selection);
  }

  /** What was wanted can't be had. A frame whose update fails goes back to the application that it may still have. */
  function giveUp(errand: Errand): void {
    const update = updateOf(errand);
    if (update) endUnreached(update);
    errand.wish = { is: update ? "home" : "nothing" };
  }

  async function connect(errand: Errand, frame: Ready, plugged: PluggedIn[]): Promise<void> {
    const paths = withinReach(frame, plugged).map(({ path }) => path);
    // A frame that is alone is meant, whichever it is.
    const link = await connectAt(paths, paths.length < plugged.length ? errand.mcuId : null);
    errand.frame = link ? connectedFrame(link) : lost;
    if (link) errand.selection = link.path();
  }

  async function reset(errand: Errand, frame: Connected, update: Update, plugged: PluggedIn[]) {
    errand.mcuId = mcuId();
    update.client.bind(frame.link);
    await update.client.resetDevice(true, {
      signal: update.stopped.signal,
      onSend() {
        errand.frame = restarting(frame, plugged, performance.now());
      },
    });
  }

  /** The bootloader that answers at one of these interfaces, with an open link to it. */
  async function reach(client: TactraBL, interfaces: PluggedIn[]) {
    for (const at of interfaces) {
      const link = frames.createHidLink(at.path);
      client.bind(link, at.release);
      if ((await link.open()) && (await client.connectBootLoad()) === RESULT.OK) return { at, link };
      await link.close();
    }
    return null;
  }

  /** A frame that is pulled before it has heard of it stays where it was. */
  async function startApplication(
    errand: Errand,
    from: InBootloader | Overdue,
    client: TactraBL,
    link: DeviceLink,
    plugged: PluggedIn[],
  ): Promise<void> {
    errand.frame = from;
    const before = (await frames.listPluggedIn()) ?? plugged;
    let told = await client.jumpToApp();
    if (told === RESULT.NO_LINK) return;
    for (let resend = 0; resend < jumpResends && told === RESULT.UNANSWERED; resend++) {
      told = await client.jumpToApp();
    }
    errand.frame = returning(from, before, told === RESULT.OK, performance.now());
    await link.close();
  }

  async function startAgain(errand: Errand, update: Update): Promise<void> {
    if (!countRestart(update)) return giveUp(errand);
    await wait(restartMs);
    startAnew(update);
    if (!(await checkFile(update))) errand.wish = { is: "home" };
  }

  async function write(
    errand: Errand,
    update: Update,
    frame: InBootloader,
    link: DeviceLink,
    plugged: PluggedIn[],
  ): Promise<void> {
    errand.frame = frame;
    const outcome = await flash(update, (isAccepted) => {
      errand.frame = announced(frame, isAccepted);
    });
    if (outcome === "refused") {
      errand.wish = { is: "home" };
      return;
    }
    if (outcome === "failed") return startAgain(errand, update);
    const there = written(frame, update.image === "confirmed");
    await startApplication(errand, there, update.client, link, plugged);
  }

  /** Its absence says nothing: it has its firmware once it runs an application, and has none if it is back as it was. */
  async function awaitFirmware(errand: Errand, update: Update): Promise<void> {
    const { frame } = errand;
    switch (frame.at) {
      case "ready":
        endComplete(update);
        errand.wish = { is: "nothing" };
        return;
      case "bootloader":
        if (update.isFlashing) return startAgain(errand, update);
        // Nobody waits for it any more, and this may be another that was plugged in instead.
        update.image = "unsent";
        return giveUp(errand);
      case "returning":
        if (update.isFlashing && isAway(frame, performance.now(), update.image === "sent")) showAway(update);
        return;
      default:
        giveUp(errand);
    }
  }

  async function enterBootloader(errand: Errand, frame: InBootloader | Overdue, plugged: PluggedIn[]) {
    const { wish } = errand;
    const update = updateOf(errand);
    const client = update?.client ?? createTactraBL();
    const interfaces = withinReach(frame, plugged);
    if (interfaces.length > 0) errand.askedSince ??= performance.now();
    const found = await reach(client, interfaces);
    if (!found) {
      if (update) update.isFlashing = false;
      return;
    }
    const there = answered(frame, found.at);
    try {
      // Somebody may have pressed Start or Stop meanwhile.
      if (errand.wish !== wish) return;
      if (!update) return await startApplication(errand, there, client, found.link, plugged);
      errand.askedSince = null;
      if (there.at === "bootloader") await write(errand, update, there, found.link, plugged);
    } finally {
      await found.link.close();
    }
  }

  return {
    look,
    giveUp,

    /** One step from where the frame is, for an update or else to bring it home. */
    async advance(errand: Errand, plugged: PluggedIn[]): Promise<void> {
      const { frame, askedSince } = errand;
      const now = performance.now();
      const update = updateOf(errand);
      if (update && update.image !== "unsent") return awaitFirmware(errand, update);
      switch (frame.at) {
        case "ready":
          return update ? connect(errand, frame, plugged) : giveUp(errand);
        case "connected":
          return update ? reset(errand, frame, update, plugged) : giveUp(errand);
        case "restarting":
          return;
        case "overdue":
          return update ? giveUp(errand) : enterBootloader(errand, frame, plugged);
        case "bootloader": {
          const isDeaf = askedSince !== null && now - askedSince > deafMs;
          const isOfUse = update || mayGoHome(frame, plugged);
          return isOfUse && !isDeaf ? enterBootloader(errand, frame, plugged) : giveUp(errand);
        }
        case "returning":
          // What comes later may be another that somebody has plugged in instead.
          return update && !isOnItsWay(frame, now) ? giveUp(errand) : undefined;
        case "lost":
          return giveUp(errand);
      }
    },
  };
}
