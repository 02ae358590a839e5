export const PHASE = {
  IDLE: "idle",
  /** Looking for the frame's bootloader, for as long as it takes; only this can be stopped. */
  DETECT: "detect",
  BOOT_OK: "boot_ok",
  MATCH: "match",
  /** The image was refused, which ends the update. */
  MATCH_ERR: "match_err",
  SENDING: "sending",
  DONE: "done",
  /** The file is missing or the write failed. With rewriteTimes above 0 the update starts again by itself. */
  FAIL: "fail",
} as const;

type FirmwarePhase = (typeof PHASE)[keyof typeof PHASE];

export type MatchText = "match_ok" | "open_fail" | "format_err" | "mismatch" | "corrupt" | "use_new_tool";

/** All of an update. Its five lines are named by codes, empty until the update has come so far. */
export interface FirmwareStatus {
  phase: FirmwarePhase;
  /** 0 to 100, with fractions. */
  progress: number;
  /** While detecting, the digit counts from 0 to 3 and round again. */
  detectText: "" | `detect_${number}` | "detect_done" | "file_missing";
  bootText: "" | "boot_ok";
  matchText: "" | MatchText;
  sendText: "" | "updating";
  doneText: "" | "complete" | "connect_error";
  detectErr: boolean;
  bootErr: boolean;
  matchErr: boolean;
  doneErr: boolean;
  writing: boolean;
  /** Also when all is written and the frame hasn't started it yet: if it can't, the update fails after all. */
  detecting: boolean;
  /** Start and Stop may be offered. */
  buttonsEnabled: boolean;
  /** The bootloader's version word and MCU type. */
  bootVersion: number;
  bootMcu: number;
  /** The result of the image's check; 0 when it fits. */
  matchCode: number;
  /** Restarts after failed writes so far. */
  rewriteTimes: number;
}

export const emptyStatus = (): FirmwareStatus => ({
  phase: PHASE.IDLE,
  progress: 0,
  detectText: "",
  bootText: "",
  matchText: "",
  sendText: "",
  doneText: "",
  detectErr: false,
  bootErr: false,
  matchErr: false,
  doneErr: false,
  writing: false,
  detecting: false,
  buttonsEnabled: true,
  bootVersion: 0,
  bootMcu: 0,
  matchCode: 0,
  rewriteTimes: 0,
});
