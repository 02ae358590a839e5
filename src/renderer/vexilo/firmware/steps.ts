// What the five lines of the firmware page say about an update.

import { type FirmwareStatus, type MatchText, PHASE } from "../../../shared/vexilo/firmware.ts";
import { type TextKey, t } from "../core/texts.ts";

/**
 * The order is that of the rows on the page, where a step's index picks its vertical position.
 */
export const STEPS = ["detect", "boot", "match", "send", "done"] as const;

interface StepLine {
  key: TextKey;
  args?: string[];
  /** So many stand at the end of the text instead of its own. */
  dots?: number;
  /**
   * Marks the line as an error; the text itself comes from the key alone.
   */
  failed: boolean;
}

export function lineText({ key, args = [], dots }: StepLine): string {
  const text = t(key, ...args);
  if (dots === undefined) return text;
  // The text's own closing dots and spaces go first, so that a changing count doesn't add up. With
  // dots 2, "Detecting..." becomes "Detecting" followed by "  . .", and with 0 it stays bare.
  return text.replace(/[\s.…]+$/, "") + (dots > 0 ? ` ${" .".repeat(dots)}` : "");
}

/** A step that hasn't been reached is left out. */
export type StepLines = Partial<Record<(typeof STEPS)[number], StepLine>>;

const matchKeys: Record<MatchText, TextKey> = {
  match_ok: "vexilo.firm.match_fw",
  open_fail: "vexilo.firm.open_fail",
  format_err: "vexilo.firm.format_err",
  mismatch: "vexilo.firm.mismatch",
  corrupt: "vexilo.firm.corrupt",
  use_new_tool: "vexilo.firm.use_new_tool",
};

function detectLine({ detectText, detectErr }: FirmwareStatus): StepLine {
  if (detectText === "file_missing") return { key: "vexilo.firm.file_missing", failed: true };
  const found = detectText === "detect_done";
  // Unless the frame was found, the last character of the detect text is a digit that gives the
  // number of dots.
  const dots = found ? 3 : Number(detectText.at(-1));
  // Once the frame is found, an error flag that is still set no longer marks the line.
  return { key: "vexilo.adv.detect_device", dots, failed: detectErr && !found };
}

export function stepLines(status: FirmwareStatus): StepLines {
  const lines: StepLines = {};
  if (status.detectText) lines.detect = detectLine(status);
  if (status.bootText) {
    // The version is shown in hexadecimal and the other number in decimal, both filled up to four
    // characters: 26 gives "001a" and 407 gives "0407".
    const args = [status.bootVersion.toString(16), String(status.bootMcu)].map((text) =>
      text.padStart(4, "0"),
    );
    lines.boot = { key: "vexilo.firm.boot_ok", args, failed: status.bootErr };
  }
  if (status.matchText) lines.match = { key: matchKeys[status.matchText], failed: status.matchErr };
  if (status.sendText) lines.send = { key: "vexilo.adv.updating", failed: false };
  if (status.doneText) {
    // Every closing text other than "complete" counts as a failure and asks for another try.
    const failed = status.doneText !== "complete";
    lines.done = { key: failed ? "vexilo.adv.connect_retry" : "vexilo.firm.done_dots", failed };
  }
  return lines;
}

/** Nothing more will happen unless somebody starts again. */
export function isResting({ phase, detecting, writing, rewriteTimes }: FirmwareStatus): boolean {
  if (detecting || writing) return false;
  // A failure with rewriteTimes other than 0 still counts as under way, so the follower goes on
  // asking.
  if (phase === PHASE.FAIL) return rewriteTimes === 0;
  return phase === PHASE.IDLE || phase === PHASE.DONE || phase === PHASE.MATCH_ERR;
}
