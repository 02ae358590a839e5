// What the page is told of an update, from its Start to its end.

import { readFile } from "node:fs/promises";
import { emptyStatus, type FirmwareStatus, type MatchText, PHASE } from "../../../shared/vexilo/firmware.ts";
import { createTactraBL, type TactraBL } from "./bootloader.ts";
import { identifyFirmImage, RESULT } from "./image.ts";

/** One press on Start. Each has its own status, so one that was given up can change nothing that is shown. */
export interface Update {
  readonly path: string;
  /** Both are new for each attempt. */
  client: TactraBL;
  status: FirmwareStatus;
  readonly stopped: AbortController;
  /** An image that was sent without an answer to every packet may be incomplete. */
  image: "unsent" | "sent" | "confirmed";
  /** From the bootloader's answer to the end of the write. A restart goes on with it while the frame is there. */
  isFlashing: boolean;
}

const mostRestarts = 5;

export const createUpdate = (path: string): Update => ({
  path,
  client: createTactraBL(),
  status: emptyStatus(),
  stopped: new AbortController(),
  image: "unsent",
  isFlashing: false,
});

const show = ({ status }: Update, change: Partial<FirmwareStatus>) => Object.assign(status, change);

const unreachable: Partial<FirmwareStatus> = {
  phase: PHASE.FAIL,
  doneText: "connect_error",
  doneErr: true,
};
const complete: Partial<FirmwareStatus> = { phase: PHASE.DONE, doneText: "complete", doneErr: false };

/** Nothing more will come of it unless somebody presses Start again. */
function end(update: Update, result: Partial<FirmwareStatus>): void {
  update.isFlashing = false;
  show(update, { detecting: false, writing: false, buttonsEnabled: true, rewriteTimes: 0, ...result });
}

export const endComplete = (update: Update): void => end(update, complete);

/** What is known of a frame that can't be reached: its firmware, if its bootloader has confirmed that. */
const knownOf = ({ image }: Update) => (image === "confirmed" ? complete : unreachable);

export const endUnreached = (update: Update): void => end(update, knownOf(update));

/** The frame is long in starting its firmware. Nobody need wait for it, and whoever does is told how it ends. */
export function showAway(update: Update): void {
  update.isFlashing = false;
  show(update, { ...knownOf(update), detecting: true, writing: false, buttonsEnabled: true });
}

const matchKeys: Record<number, MatchText> = {
  [RESULT.UNREADABLE]: "open_fail",
  [RESULT.REFUSED]: "mismatch",
  [RESULT.CORRUPT]: "corrupt",
  [RESULT.UNKNOWN_BOOTLOADER]: "use_new_tool",
};

const endRefused = (update: Update, code: number, matchCode = 0): void =>
  end(update, {
    phase: PHASE.MATCH_ERR,
    matchText: matchKeys[code] ?? "format_err",
    matchErr: true,
    matchCode,
  });

/** Ends an update whose file is of no use with any frame; tells whether it may be. */
export async function checkFile(update: Update): Promise<boolean> {
  try {
    const { kind, code } = identifyFirmImage(await readFile(update.path));
    if (kind === 1) endRefused(update, code);
    return kind !== 1;
  } catch (error) {
    const isMissing = ["ENOENT", "ENOTDIR"].includes((error as NodeJS.ErrnoException).code ?? "");
    if (isMissing) end(update, { phase: PHASE.FAIL, detectText: "file_missing", detectErr: true });
    else endRefused(update, RESULT.UNREADABLE);
    return false;
  }
}

export function animateDetect(update: Update): void {
  const { phase, detectText } = update.status;
  // It is merely waited for.
  if (phase === PHASE.DONE) return;
  const dots = (Number(detectText.at(-1)) + 1) % 4 || 0;
  show(update, { phase: PHASE.DETECT, detecting: true, detectText: `detect_${dots}` });
}

/** Checks the image with the bootloader that the client has reached, and writes it. */
export async function flash(
  update: Update,
  onAnnounced: (isAccepted: boolean) => void,
): Promise<"written" | "refused" | "failed"> {
  const { client, path } = update;
  update.isFlashing = true;
  const { iVersion: bootVersion, iMCUType: bootMcu } = client.getDeviceVersion();
  show(update, { phase: PHASE.BOOT_OK, detecting: false, detectText: "detect_done", bootText: "boot_ok" });
  show(update, { bootVersion, bootMcu });
  const matchCode = await client.checkFirmFile(path);
  const isAccepted = matchCode === RESULT.OK;
  if (isAccepted || matchCode === RESULT.NO_REPLY) onAnnounced(isAccepted);
  // Its silence says nothing of the image.
  if (matchCode === RESULT.NO_REPLY || matchCode === RESULT.NO_LINK) return "failed";
  if (!isAccepted) {
    endRefused(update, matchCode, matchCode);
    return "refused";
  }
  show(update, { phase: PHASE.MATCH, matchText: "match_ok" });
  show(update, { phase: PHASE.SENDING, sendText: "updating", writing: true, buttonsEnabled: false });
  if ((await client.writeAppToDevice()) !== RESULT.OK) return "failed";
  update.image = client.isConfirmed() ? "confirmed" : "sent";
  return "written";
}

/** After a failed write; false when there were too many. */
export function countRestart(update: Update): boolean {
  update.image = "unsent";
  const rewriteTimes = update.status.rewriteTimes + 1;
  if (rewriteTimes > mostRestarts) return false;
  show(update, { ...unreachable, writing: false, buttonsEnabled: true, rewriteTimes });
  return true;
}

/** Whoever looks only now is told of the failure as well, for as long as the frame has no firmware. */
export function startAnew(update: Update): void {
  const { rewriteTimes } = update.status;
  update.client = createTactraBL();
  update.status = { ...emptyStatus(), ...unreachable, rewriteTimes };
  animateDetect(update);
}
