import type { Outcome } from "./outcome.ts";

/** Stands for a touch width that could not be read. */
export const UNREAD_WIDTH = 100;

/** A setting that the frame doesn't tell has its usual value here. */
export interface DeviceSetup {
  ok: true;
  /** Quarter turns. */
  rotation: number;
  /** Mirrored. */
  reverse: boolean;
  /** 1 mouse, 2 single touch, 3 multi touch, 4 off. */
  touchMode: number;
  /** The touch mode can be locked. */
  enableLock: boolean;
  lockTouchMode: 0 | 1;
  /** The touch mode "off" is allowed. */
  closeTouchEn: boolean;
  /** 0 off, 1 reports of 43 bytes, 2 of 67 bytes, 3 FCT, 4 native, 5 and 6 further modes. */
  uartMode: number;
  uartWidth: number;
  usbWidth: number;
  /** Widths to choose from, as "6.5"; none when the width could not be read. */
  uartWidthOptions: string[];
  usbWidthOptions: string[];
  usbWidthEn: boolean;
  /** Four hexadecimal digits each. */
  vid: string;
  pid: string;
  /** The firmware lets them be written. */
  showVidOk: boolean;
  /** Its place among joined boards: 0 normal, 1 left, 2 right, 3 one to one. */
  internetRadio: number;
  blackTouchSupported: boolean;
  blackTouchEn: boolean;
  inkSupported: boolean;
  inkEn: boolean;
  rejectionSupported: boolean;
  rejectionEn: boolean;
  shapeSupported: boolean;
  shapeEn: boolean;
}

type Switch = (payload: { value: boolean }) => Outcome<{ value: boolean }>;

/** What `setup.set(action, payload)` takes and answers. */
export type SetupActions = {
  rotation(payload: { mode: number }): Outcome;
  reverse(payload: { reverse: boolean }): Outcome;
  touchMode(payload: { touchMode: number; lockTouchMode: boolean | number }): Outcome;
  uartMode(payload: { mode: number }): Outcome;
  touchWidth(payload: { uartWidth: number; usbWidth: number }): Outcome;
  /** Restarts the frame, which is disconnected by that. */
  vidPid(payload: { vid: number; pid: number }): Outcome;
  /** Restarts the frame too. */
  internetBoard(payload: { radio: number }): Outcome;
  blackTouch: Switch;
  ink: Switch;
  rejection: Switch;
  shape: Switch;
};

export interface DriveRepairResult {
  /** Frames were found, and all were removed from the system's list of devices. */
  ok: boolean;
  /** It lacked the rights, or could not be run. Neither this nor `ok`: no frame was found. */
  admin: boolean;
  /** Only Windows has drivers to repair. */
  unsupported?: true;
}
