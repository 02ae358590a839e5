// Aids for development, switched on by the environment or by a file, and looked up anew at every use.

import { readFileSync } from "node:fs";
import { isRecord, type JsonRecord } from "../../../shared/json.ts";
import { devFlagsFile } from "../../appFiles.ts";

function readDevFlags(): JsonRecord {
  try {
    const flags: unknown = JSON.parse(readFileSync(devFlagsFile, "utf8"));
    return isRecord(flags) ? flags : {};
  } catch {
    return {};
  }
}

export const isHidSimEnabled = (): boolean =>
  process.env.VEXILO_HID_SIM === "1" || readDevFlags().hidSim === true;

/** The test window connects without its picker, and the calibration screens run without a frame. */
export const isCalibUiTestEnabled = (): boolean =>
  process.env.VEXILO_CALIB_UITEST === "1" || readDevFlags().uiTest === true;
