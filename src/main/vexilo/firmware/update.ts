import { readFile } from "node:fs/promises";
import { emptyStatus, type FirmwareStatus, type MatchText, PHASE } from "../../../shared/vexilo/firmware.ts";
import type { CommandLink, DeviceLink } from "../device/link.ts";
import type { Frames } from "../device/listing.ts";
import { isSimPath, type Simulator } from "../simulator/simulator.ts";
import { createTactraBL, type TactraBL } from "./bootloader.ts";
import { identifyFirmImage, RESULT } from "./image.ts";
import { createTarget, type Target } from "./target.ts";

interface UpdateHost {
  frames: Pick<Frames, "createHidLink" | "listBootloaders">;
  simulator: Pick<Simulator, "enterSimBootloader" | "leaveSimBootloader" | "getSimBootVersion">;
  /** The open link to the connected frame's application. */
  getLink(): CommandLink | null;
  selectedPath(): string;
}

const detectMs = 200;
const restartMs = 50;
const mostRestarts = 5;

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

/** One start or restart. Each has its own status, so one that was given up can change nothing that is shown. */
interface Attempt {
  readonly path: string;
  readonly target: Target;
  readonly client: TactraBL;
  readonly status: FirmwareStatus;
  readonly wanted: AbortController;
  /** While "looking" the frame has lost nothing; "flashing" lasts from its bootloader's answer to the write's end. */
  stage: "looking" | "flashing" | "over";
  mayRestart: boolean;
  timer?: NodeJS.Timeout;
  boot?: DeviceLink | undefined;
}

/** The update of a frame's firmware. It runs beside the chain of device work, and its page asks how far it is. */
export function createFirmwareUpdate({ frames, simulator, getLink, selectedPath }: UpdateHost) {
  let current: Attempt | null = null;
  /** During a restart's reading of the file it is still the attempt before, whose status says that more comes. */
  let shown: Attempt | null = null;
  /** Its frame may be on its way to the bootloader, or wait there, when Start is pressed again. */
  let unfinished: Target | null = null;
  const underWay = new Set<Promise<unknown>>();

  function track(work: Promise<unknown>): void {
    const tracked = work
      .catch((error) => console.error("[firm]", error))
      .finally(() => underWay.delete(tracked));
    underWay.add(tracked);
  }

  const getFirmwareStatus = (): FirmwareStatus =>
    shown ? { ...shown.status, progress: shown.client.getiProgress() } : emptyStatus();

  function closeBoot(attempt: Attempt): void {
    if (attempt.boot) track(attempt.boot.close());
    attempt.boot = undefined;
  }

  function giveUp(): void {
    if (!current) return;
    current.wanted.abort();
    clearTimeout(current.timer);
    closeBoot(current);
    current = null;
  }

  async function reset({ target, client, wanted }: Attempt, application: CommandLink): Promise<void> {
    if (!target.wasReset()) {
      const present = await frames.listBootloaders();
      if (!present) return;
      target.beforeReset(application.path(), present);
    }
    client.bind(application);
    await client.resetDevice(true, wanted.signal);
  }

  /** Brings the frame into its bootloader and binds the client to that; null while it isn't there. */
  async function findBootloader(attempt: Attempt): Promise<CommandLink | null> {
    const { target, client, wanted } = attempt;
    const application = getLink();
    if (application && target.mayReset(application.path())) {
      await reset(attempt, application);
      if (isSimPath(application.path()) && !wanted.signal.aborted) {
        simulator.enterSimBootloader();
        client.bind(application, simulator.getSimBootVersion());
        return application;
      }
    }
    const present = await frames.listBootloaders();
    // A connected frame that is still to be reset is the one meant, not a bootloader beside it.
    const awaitsReset = application && !target.wasReset() && target.mayReset(application.path());
    const found = present && !awaitsReset && !wanted.signal.aborted && target.pick(present);
    if (!found) return null;
    if (attempt.boot?.path() !== found.path) closeBoot(attempt);
    attempt.boot ??= frames.createHidLink(found.path);
    const link = attempt.boot;
    client.bind(link, found.release);
    return (await link.open()) ? link : null;
  }

  async function runWrite(attempt: Attempt, link: CommandLink): Promise<void> {
    const { status, client } = attempt;
    const show = (change: Partial<FirmwareStatus>) => Object.assign(status, change);
    show({ phase: PHASE.SENDING, sendText: "updating", writing: true, buttonsEnabled: false });
    const result = await client.writeAppToDevice();
    show({ writing: false, buttonsEnabled: true });
    if (result === RESULT.OK) {
      unfinished = null;
      if (isSimPath(link.path())) simulator.leaveSimBootloader();
      show({ phase: PHASE.DONE, doneText: "complete", rewriteTimes: 0 });
      return;
    }
    const restarts = attempt.mayRestart && status.rewriteTimes < mostRestarts;
    const rewriteTimes = restarts ? status.rewriteTimes + 1 : 0;
    show({ phase: PHASE.FAIL, doneText: "connect_error", doneErr: true, rewriteTimes });
    if (restarts)
      attempt.timer = setTimeout(() => track(begin(attempt.path, attempt.target, rewriteTimes)), restartMs);
  }

  async function flash(attempt: Attempt, link: CommandLink): Promise<void> {
    const { status, client } = attempt;
    const show = (change: Partial<FirmwareStatus>) => Object.assign(status, change);
    const { iVersion: bootVersion, iMCUType: bootMcu } = client.getDeviceVersion();
    show({ phase: PHASE.BOOT_OK, detecting: false, detectText: "detect_done", bootText: "boot_ok" });
    show({ bootVersion, bootMcu });
    const matchCode = await client.checkFirmFile(attempt.path);
    if (attempt.wanted.signal.aborted) return;
    if (matchCode !== RESULT.OK) {
      show({ ...refusal(matchCode), matchCode });
      return;
    }
    show({ phase: PHASE.MATCH, matchText: "match_ok" });
    await runWrite(attempt, link);
  }

  function detect(attempt: Attempt): void {
    let dots = 0;
    let stepping = false;
    const animateDetect = () => {
      attempt.status.detectText = `detect_${dots++ % 4}`;
    };

    /** A step may wait for seconds; the ticks that come meanwhile are left out. */
    async function detectTick(): Promise<void> {
      if (stepping) return;
      stepping = true;
      const link = await findBootloader(attempt);
      const answered = link && (await attempt.client.connectBootLoad()) === RESULT.OK;
      stepping = false;
      if (attempt.wanted.signal.aborted) return;
      if (!answered) return animateDetect();
      clearInterval(attempt.timer);
      attempt.target.answered();
      attempt.stage = "flashing";
      await flash(attempt, link);
      attempt.stage = "over";
      closeBoot(attempt);
    }

    Object.assign(attempt.status, { phase: PHASE.DETECT, detecting: true });
    animateDetect();
    attempt.timer = setInterval(() => track(detectTick()), detectMs);
    track(detectTick());
  }

  async function begin(path: string, target: Target, rewriteTimes: number): Promise<void> {
    giveUp();
    const attempt: Attempt = {
      path,
      target,
      client: createTactraBL(),
      status: { ...emptyStatus(), rewriteTimes },
      wanted: new AbortController(),
      stage: "looking",
      mayRestart: true,
    };
    current = attempt;
    if (rewriteTimes === 0) shown = attempt;
    const fault = await faultOfFile(path);
    if (attempt.wanted.signal.aborted) return;
    shown = attempt;
    if (!fault) return detect(attempt);
    attempt.stage = "over";
    Object.assign(attempt.status, fault, { rewriteTimes: 0 });
  }

  function forget(): void {
    giveUp();
    shown = null;
  }

  return {
    getFirmwareStatus,

    async firmStart(path: string): Promise<FirmwareStatus> {
      if (current?.status.writing) return getFirmwareStatus();
      unfinished = createTarget(selectedPath, unfinished?.bystanders());
      await begin(String(path ?? ""), unfinished, 0);
      return getFirmwareStatus();
    },

    firmStop(): FirmwareStatus {
      if (current?.stage === "looking") forget();
      return getFirmwareStatus();
    },

    isFlashing: () => current?.stage === "flashing",

    /** Nobody watches any more: no frame is looked for from now on. Done when a running write has come to its end. */
    async endUpdate(): Promise<void> {
      if (current?.stage === "flashing") current.mayRestart = false;
      else forget();
      unfinished = null;
      while (underWay.size > 0) await Promise.all(underWay);
    },
  };
}
