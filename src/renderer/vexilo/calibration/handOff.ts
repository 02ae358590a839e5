import type { CalibScreen } from "../../../shared/vexilo/windows.ts";
import { api } from "../core/api.ts";
import { state } from "../core/state.ts";

/** `onDone` runs once the calibration window has closed, and never when it didn't open. */
export function openCalibInOverlayWindow(mode: CalibScreen, onDone?: (saved: boolean) => unknown): void {
  const stopListening = api.onCalibClosed(({ saved }) => {
    stopListening();
    void onDone?.(saved);
  });
  api.openCalibOverlayWindow({ mode, win10: state.win10 }).catch(stopListening);
}
