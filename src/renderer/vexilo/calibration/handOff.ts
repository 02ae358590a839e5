import type { CalibScreen } from "../../../shared/vexilo/windows.ts";
import { api } from "../core/api.ts";
import { state } from "../core/state.ts";
import { coverWith } from "../ui/cover.ts";

/** Settles once the calibration window has closed; false when it didn't open. */
export const openCalibInOverlayWindow = (mode: CalibScreen): Promise<boolean> =>
  coverWith(() => api.openCalibOverlayWindow({ mode, win10: state.win10 }), api.onCalibClosed);
