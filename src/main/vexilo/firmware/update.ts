import { emptyStatus, type FirmwareStatus, PHASE } from "../../../shared/vexilo/firmware.ts";
import { wait } from "../../../shared/wait.ts";
import type { CommandLink } from "../device/link.ts";
import type { PluggedIn } from "../device/listing.ts";
import { createErrands } from "./errands.ts";
import { chosenFrame, connectedFrame, isMeantAgain, seen } from "./frame.ts";
import { animateDetect, checkFile, createUpdate, endUnreached, type Update } from "./progress.ts";
import type { StepHost } from "./steps.ts";

interface UpdateHost extends StepHost {
  /** The open link to the connected frame's application. */
  getLink(): CommandLink | null;
}

interface Choice {
  link: CommandLink | null;
  selection: string;
  picked: PluggedIn[];
  plugged: PluggedIn[];
}

const waitMs = 50;
/** The writing boards wait for it too. */
const closingMs = 2000;
const longestWayMs = 8000;

/** The update of a frame's firmware. It runs beside the chain of device work, and its page asks how far it is. */
export function createFirmwareUpdate(host: UpdateHost) {
  const { frames, getLink, selectedPath } = host;
  const errands = createErrands(host);
  const { isFlashing } = errands;
  /** None after a Stop, and once the tool has closed. */
  let shown: Update | null = null;
  /** What somebody has picked since the latest update got a frame, as it was plugged in then: another may get its path. */
  let latestPick: Promise<PluggedIn[]> = Promise.resolve([]);

  const getFirmwareStatus = (): FirmwareStatus =>
    shown ? { ...shown.status, progress: shown.client.getiProgress() } : emptyStatus();

  /** Names the frame, once, from how things stood when Start was pressed. */
  function name(update: Update, { link, selection, picked, plugged }: Choice): void {
    const before = errands.current();
    const former = before && (link ? before.frame : seen(before.frame, plugged, performance.now()));
    const chosen = link ? connectedFrame(link) : chosenFrame(plugged, selection, former);
    const isStillSelected = selection === before?.selection;
    if (former && isMeantAgain(former, chosen, isStillSelected, picked, plugged)) {
      errands.resume(update, selection);
    } else if (chosen) {
      errands.begin(update, chosen, link?.path() ?? selection);
    } else {
      endUnreached(update);
      errands.sendHome();
      return;
    }
    latestPick = Promise.resolve([]);
  }

  return {
    getFirmwareStatus,
    isFlashing,

    /** Done when nothing is written any more; tells whether the frame has its firmware. */
    async flashed(): Promise<boolean> {
      while (isFlashing()) await wait(waitMs);
      return shown?.status.phase === PHASE.DONE;
    },

    isUpdating: errands.isUnderWay,

    notePick(path: string): void {
      // It only tells whether the frame of an update before is still meant.
      if (!errands.current()) return;
      latestPick = frames
        .listPluggedIn()
        .then((plugged) => plugged?.filter((each) => each.path === path) ?? []);
    },

    async firmStart(path: string): Promise<FirmwareStatus> {
      if (isFlashing()) return getFirmwareStatus();
      const link = getLink();
      const selection = selectedPath();
      const update = createUpdate(String(path ?? ""));
      shown = update;
      errands.hold();
      const [isSound, plugged, picked] = await Promise.all([
        checkFile(update),
        link ? [] : frames.listPluggedIn(),
        latestPick,
      ]);
      // Somebody may have pressed Start or Stop meanwhile.
      if (shown !== update) return getFirmwareStatus();
      if (isSound) {
        animateDetect(update);
        name(update, { link, selection, picked, plugged: plugged ?? [] });
      } else {
        errands.sendHome();
      }
      return getFirmwareStatus();
    },

    firmStop(): FirmwareStatus {
      // An update is idle while its file is being read.
      const phase = shown?.status.phase;
      const isUnderWay = phase === PHASE.IDLE || phase === PHASE.DETECT;
      if (isFlashing() || !isUnderWay) return getFirmwareStatus();
      shown = null;
      errands.sendHome();
      return getFirmwareStatus();
    },

    /**
     * Nobody watches any more. Done when a running write has come to its end; a frame that is still on its way after
     * a moment gets home without anybody waiting for it.
     */
    async endUpdate(): Promise<void> {
      while (isFlashing()) await wait(waitMs);
      shown = null;
      errands.sendHome();
      await errands.settle(closingMs);
      errands.forget();
    },

    /** For whoever can't leave a frame on its way alone. Done when none is held. */
    async letFramesGo(): Promise<void> {
      await errands.settle(longestWayMs);
      await errands.abandon();
    },
  };
}
