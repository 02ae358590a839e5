import { readFile } from "node:fs/promises";
import { createJobQueue } from "../../../shared/jobQueue.ts";
import { emptyStatus, type FirmwareStatus, type MatchText, PHASE } from "../../../shared/vexilo/firmware.ts";
import { wait } from "../../../shared/wait.ts";
import type { CommandLink, DeviceLink } from "../device/link.ts";
import type { Frames, PluggedIn } from "../device/listing.ts";
import { createTactraBL, type TactraBL } from "./bootloader.ts";
import { identifyFirmImage, RESULT } from "./image.ts";
import {
  begun,
  connectedTarget,
  type InBootloader,
  isLoneApplication,
  leaving,
  mayLeave,
  reached,
  seen,
  type Target,
  waitingTarget,
  wasReset,
  whereabouts,
  withinReach,
} from "./target.ts";

interface UpdateHost {
  frames: Pick<Frames, "createHidLink" | "listPluggedIn">;
  /** The open link to the connected frame's application. */
  getLink(): CommandLink | null;
  /** Connects the frame that has one of these paths, if it answers. */
  connectAt(paths: string[]): Promise<CommandLink | null>;
  selectedPath(): string;
}

const detectMs = 200;
const restartMs = 50;
const mostRestarts = 5;
const jumpResends = 2;
/** How long a bootloader that is there is asked to start its application. */
const silenceMs = 5000;

const matchKeys: Record<number, MatchText> = {
  [RESULT.UNREADABLE]: "open_fail",
  [RESULT.REFUSED]: "mismatch",
  [RESULT.CORRUPT]: "corrupt",
  [RESULT.UNKNOWN_BOOTLOADER]: "use_new_tool",
};
const matchCodeToKey = (code: number) => matchKeys[code] ?? "format_err";

const refusal = (code: number): Partial<FirmwareStatus> => ({
  phase: PHASE.MATCH_ERR,
  matchText: matchCodeToKey(code),
  matchErr: true,
});

/** Why a file is of no use with any frame; null when it may be. */
async function faultOfFile(path: string): Promise<Partial<FirmwareStatus> | null> {
  try {
    const { kind, code } = identifyFirmImage(await readFile(path));
    return kind === 1 ? refusal(code) : null;
  } catch (error) {
    const isMissing = ["ENOENT", "ENOTDIR"].includes((error as NodeJS.ErrnoException).code ?? "");
    return isMissing
      ? { phase: PHASE.FAIL, detectText: "file_missing", detectErr: true }
      : refusal(RESULT.UNREADABLE);
  }
}

const unreachable: Partial<FirmwareStatus> = {
  phase: PHASE.FAIL,
  doneText: "connect_error",
  doneErr: true,
  rewriteTimes: 0,
};

/** One start or restart. Each has its own status, so one that was given up can change nothing that is shown. */
interface Attempt {
  readonly path: string;
  readonly client: TactraBL;
  readonly status: FirmwareStatus;
  readonly stopped: AbortController;
  /** From the bootloader's answer to the end of the write. A restart goes on with it while the frame is there. */
  isFlashing: boolean;
}

function createAttempt(path: string, rewriteTimes = 0): Attempt {
  const status = { ...emptyStatus(), rewriteTimes };
  const isFlashing = rewriteTimes > 0;
  return { path, client: createTactraBL(), status, stopped: new AbortController(), isFlashing };
}

function animateDetect({ status }: Attempt): void {
  const dots = status.detecting ? (Number(status.detectText.at(-1)) + 1) % 4 : 0;
  Object.assign(status, { phase: PHASE.DETECT, detecting: true, detectText: `detect_${dots}` });
}

/** How things stood when Start was pressed. */
interface Choice {
  link: CommandLink | null;
  selection: string;
}

/** What is to be done with one frame. */
interface Errand {
  target: Target;
  /** An update, the way back to its application, nothing until a new start has named its frame, or nothing any more. */
  aim: Attempt | "home" | "held" | null;
  /** What was selected when the frame was named. */
  readonly selection: string;
  /** Since when its bootloader has been asked and hasn't answered. */
  silentSince: number | null;
  following: Promise<void> | null;
}

const updateOf = ({ aim }: Errand) => (typeof aim === "object" ? aim : null);

/** The update of a frame's firmware. It runs beside the chain of device work, and its page asks how far it is. */
export function createFirmwareUpdate({ frames, getLink, connectAt, selectedPath }: UpdateHost) {
  /** During a restart's reading of the file it is still the attempt before, whose status says that more comes. */
  let shown: Attempt | null = null;
  /** It stays after its update, since the frame may wait in its bootloader for the next one. */
  let current: Errand | null = null;
  /** Counts what Start, Stop and the tool's end ask for; only the last of it is still meant. */
  let wishes = 0;
  let isWatched = true;
  /** A frame is sent back to its application. */
  let isLeaving = false;
  const underWay = new Set<Promise<unknown>>();
  /** Two frames that restart at once could be taken for each other. */
  const inTurn = createJobQueue();

  function track(work: Promise<void>): Promise<void> {
    const tracked = work
      .catch((error) => console.error("[firm]", error))
      .finally(() => underWay.delete(tracked));
    underWay.add(tracked);
    return tracked;
  }

  const getFirmwareStatus = (): FirmwareStatus =>
    shown ? { ...shown.status, progress: shown.client.getiProgress() } : emptyStatus();

  const isFlashing = (): boolean => (current && updateOf(current)?.isFlashing) ?? false;

  /** Ends what was wanted of the frame. It may be meant again. */
  function rest(errand: Errand, result: Partial<FirmwareStatus> = {}): void {
    const ended = { detecting: false, writing: false, buttonsEnabled: true, ...result };
    Object.assign(updateOf(errand)?.status ?? {}, ended);
    errand.aim = null;
  }

  /** Nothing more can be done with the frame, nor by a later start. */
  function finish(errand: Errand, result?: Partial<FirmwareStatus>): void {
    rest(errand, result);
    if (current === errand) current = null;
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

  /** Starts the frame's application, and tells whether that came. */
  async function startApplication(
    target: InBootloader,
    client: TactraBL,
    link: DeviceLink,
  ): Promise<boolean> {
    const before = (await frames.listPluggedIn()) ?? [];
    let told = await client.jumpToApp();
    if (told === RESULT.NO_LINK) return false;
    for (let resend = 0; resend < jumpResends && told === RESULT.UNANSWERED; resend++) {
      told = await client.jumpToApp();
    }
    await link.close();
    const frame = leaving(target, before, told === RESULT.OK, performance.now());
    for (;;) {
      const where = whereabouts(frame, (await frames.listPluggedIn()) ?? [], performance.now());
      if (where !== "away") return where === "back";
      await wait(detectMs);
    }
  }

  async function startAgain(errand: Errand, { path, status }: Attempt): Promise<void> {
    if (status.rewriteTimes === mostRestarts) return rest(errand, unreachable);
    const rewriteTimes = status.rewriteTimes + 1;
    Object.assign(status, unreachable, { writing: false, buttonsEnabled: true, rewriteTimes });
    await wait(restartMs);
    const next = createAttempt(path, rewriteTimes);
    // Whoever looks only now is told as well, for as long as the frame has no firmware.
    Object.assign(next.status, { doneText: status.doneText, doneErr: true });
    errand.aim = next;
    const fault = await faultOfFile(path);
    shown = next;
    if (fault) rest(errand, { ...fault, rewriteTimes: 0 });
    else animateDetect(next);
  }

  async function flash(
    errand: Errand,
    update: Attempt,
    target: InBootloader,
    link: DeviceLink,
  ): Promise<void> {
    const { client, status } = update;
    const show = (change: Partial<FirmwareStatus>) => Object.assign(status, change);
    update.isFlashing = true;
    const { iVersion: bootVersion, iMCUType: bootMcu } = client.getDeviceVersion();
    show({ phase: PHASE.BOOT_OK, detecting: false, detectText: "detect_done", bootText: "boot_ok" });
    show({ bootVersion, bootMcu });
    const matchCode = await client.checkFirmFile(update.path);
    if (matchCode === RESULT.OK || matchCode === RESULT.NO_REPLY) errand.target = begun(target);
    if (matchCode === RESULT.OK) {
      show({ phase: PHASE.MATCH, matchText: "match_ok" });
      show({ phase: PHASE.SENDING, sendText: "updating", writing: true, buttonsEnabled: false });
      const isWritten = (await client.writeAppToDevice()) === RESULT.OK;
      if (isWritten && (await startApplication(target, client, link)))
        return finish(errand, { phase: PHASE.DONE, doneText: "complete", doneErr: false, rewriteTimes: 0 });
    } else if (link.isOpen()) {
      return rest(errand, { ...refusal(matchCode), matchCode });
    }
    await startAgain(errand, update);
  }

  async function advance(errand: Errand, plugged: PluggedIn[]): Promise<void> {
    const { aim } = errand;
    const update = updateOf(errand);
    const target = seen(errand.target, plugged, performance.now());
    if (!target) return finish(errand, unreachable);
    errand.target = target;
    if (target.at === "application") {
      if (!update) return mayLeave(target, performance.now()) ? undefined : finish(errand);
      update.client.bind(target.link);
      await update.client.resetDevice(true, {
        signal: update.stopped.signal,
        onSend() {
          errand.target = wasReset(target, plugged, performance.now());
        },
      });
      return;
    }
    if (!update && target.at === "erased") return rest(errand);

    const client = update?.client ?? createTactraBL();
    const interfaces = withinReach(target, plugged);
    const found = await reach(client, interfaces);
    if (!found) {
      const now = performance.now();
      if (interfaces.length > 0) errand.silentSince ??= now;
      if (update) update.isFlashing = false;
      // The end of the tool and the next frame wait for its way home.
      if (errand.aim === "home" && now - (errand.silentSince ?? now) > silenceMs) finish(errand);
      else if (!isWatched) errand.aim = "home";
      return;
    }
    errand.silentSince = null;
    // Somebody may have pressed Start or Stop meanwhile.
    if (errand.aim === aim) {
      const there = reached(target, found.at);
      errand.target = there;
      if (update) {
        await flash(errand, update, there, found.link);
      } else {
        finish(errand);
        isLeaving = true;
        await startApplication(there, client, found.link);
        isLeaving = false;
      }
    }
    await found.link.close();
  }

  async function step(errand: Errand): Promise<void> {
    const { aim } = errand;
    const plugged = await frames.listPluggedIn();
    if (plugged && errand.aim === aim && aim !== "held") await advance(errand, plugged);
    if (errand.aim !== aim) return;
    if (typeof aim === "object" && aim) animateDetect(aim);
    await wait(detectMs);
  }

  async function follow(errand: Errand): Promise<void> {
    try {
      while (errand.aim) await step(errand);
    } catch (error) {
      console.error("[firm]", error);
      finish(errand, unreachable);
    }
    errand.following = null;
  }

  function pursue(errand: Errand, aim: Errand["aim"]): void {
    updateOf(errand)?.stopped.abort();
    errand.aim = aim;
    errand.following ??= track(inTurn(() => follow(errand)));
  }

  /** Whether the frame of the update before is the one that is meant again. */
  function isMeantAgain(former: Errand, { selection }: Choice, plugged: PluggedIn[], named: Target | null) {
    const present = seen(former.target, plugged, performance.now());
    if (!present || present.at === "application") return false;
    const near = withinReach(present, plugged);
    if (selection === former.selection) return present.at === "restarting" || near.length > 0;
    return named?.at === "bootloader" && near.some((each) => named.interfaces.includes(each));
  }

  /** Names the frame, once: the connected one, the selected bootloader, or the only one there is. */
  async function name(update: Attempt, choice: Choice, isMeant: () => boolean): Promise<void> {
    const { link, selection } = choice;
    // A frame on its way to its application isn't listed, and yet the others are not alone.
    const plugged = link || isLeaving ? [] : ((await frames.listPluggedIn()) ?? []);
    if (!isMeant()) return;
    const former = current;
    let target = link ? connectedTarget(link) : waitingTarget(plugged, selection);
    const isSameLink = link && former?.target.at === "application" && former.target.link === link;
    if (former && (isSameLink || (!link && isMeantAgain(former, choice, plugged, target))))
      return pursue(former, update);
    // Whatever runs an application is not the frame that has lost its own.
    if (!target && former?.target.at !== "erased" && isLoneApplication(plugged, selection)) {
      const connected = await connectAt(plugged.map(({ path }) => path));
      if (!isMeant()) return;
      target = connected && connectedTarget(connected);
    }
    if (former) pursue(former, "home");
    if (!target) return void Object.assign(update.status, { detecting: false }, unreachable);
    const selected = target.at === "application" ? target.link.path() : selection;
    current = { target, aim: null, selection: selected, silentSince: null, following: null };
    pursue(current, update);
  }

  return {
    getFirmwareStatus,
    isFlashing,

    /** Done when nothing is written any more; tells whether the frame has its firmware. */
    async flashed(): Promise<boolean> {
      while (isFlashing()) await wait(detectMs);
      return shown?.status.phase === PHASE.DONE;
    },

    /** A frame may still be on its way between bootloader and application. */
    isUpdating: (): boolean => underWay.size > 0,

    async firmStart(path: string): Promise<FirmwareStatus> {
      if (isFlashing()) return getFirmwareStatus();
      const choice = { link: getLink(), selection: selectedPath() };
      const wish = ++wishes;
      const isMeant = () => wish === wishes;
      const update = createAttempt(String(path ?? ""));
      shown = update;
      if (current?.aim) pursue(current, "held");
      const fault = await faultOfFile(update.path);
      if (!isMeant()) return getFirmwareStatus();
      if (fault) {
        Object.assign(update.status, fault);
        if (current?.aim) pursue(current, "home");
      } else {
        animateDetect(update);
        track(name(update, choice, isMeant));
      }
      return getFirmwareStatus();
    },

    firmStop(): FirmwareStatus {
      // An attempt is idle while its file is being read.
      const isUnderWay = shown && (shown.status.detecting || shown.status.phase === PHASE.IDLE);
      if (isFlashing() || !isUnderWay) return getFirmwareStatus();
      wishes += 1;
      shown = null;
      if (current?.aim) pursue(current, "home");
      return getFirmwareStatus();
    },

    /** Nobody watches any more. Done when a running write has come to its end, and no frame is left in its bootloader. */
    async endUpdate(): Promise<void> {
      if (isFlashing()) {
        isWatched = false;
      } else {
        wishes += 1;
        shown = null;
        if (current) pursue(current, "home");
      }
      while (underWay.size > 0) await Promise.all(underWay);
      current = null;
      isWatched = true;
    },
  };
}
