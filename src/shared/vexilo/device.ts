// The touch frames that are plugged in, the one that is connected, and what it tells unasked.

/** A line of the device list. */
export interface DeviceEntry {
  /** Its place in the list, from 1. */
  no: number;
  /** Given by the device, so never to be set as markup; "BootLoader" for a bootloader. */
  name: string;
  path: string;
  /** A frame in its bootloader can't be connected, only updated. */
  kind: "app" | "bootloader";
}

export interface ListedDevice extends DeviceEntry {
  vendorId: number;
  productId: number;
}

/** Magnification of the forward, middle and backward signals of each side. */
interface Magnification {
  xF: number;
  xM: number;
  xB: number;
  yF: number;
  yM: number;
  yB: number;
}

/** What is known of the connected frame. Its texts are ready to be shown. */
export interface DeviceInfo extends DeviceEntry {
  kind: "app";
  model: string;
  /** Firmware, bootloader and hardware, as "4510 | 0000 | SIM". */
  fw: string;
  /** Checksums, magnification and MCU type, as "1234 | 1100 | 1". */
  sum: string;
  /** Touch points and touch mode, as "10 (M-Touch)". */
  points: string;
  /** As "[X:64+64+32]"; empty without boards. */
  boardX: string;
  boardY: string;
  /** The same as boardX. */
  board: string;
  /** When the firmware was built. */
  build: string;
  /** Vendor and product id, as "1101 & 0100". */
  vid: string;
  /** The factory date; empty before firmware 4400. */
  factory: string;
  /** Always empty. */
  sn: string;
  mcuId: string;
  xLampNo: number;
  yLampNo: number;
  /** 1 mouse, 2 single touch, 3 multi touch, 4 off; 0 when the frame didn't tell. */
  touchMode: number;
  /** Four hexadecimal digits. */
  firmwareV: string;
  /** The leading digits of firmwareV read as a decimal number; features depend on it. */
  firmwareNum: number;
  checkSum: string;
  /** How many lamps each circuit board along the side has. */
  boardsX: number[];
  boardsY: number[];
  /** The least signal level. */
  minAdc: number;
  /** Error thresholds of the middle and of the oblique directions. */
  errAdc: number;
  obqErrAdc: number;
  /** The receivers set their gain themselves; a power byte then holds it in its high three bits. */
  autoRAgc: boolean;
  /** The USB touch width can be set. */
  usbWidth: boolean;
  /** The touch mode "off" is allowed. */
  closeTouchEn: boolean;
  triEdge: boolean;
  magn: Magnification;
}

export interface DeviceState {
  connected: boolean;
  device: DeviceInfo | null;
  /** As of the last listing; nothing watches for frames that are plugged in later. */
  devices: ListedDevice[];
}

/** "gone": the frame selected last is no longer listed. "none": none was selected and none is listed. */
export type ConnectError = "no-path" | "bootloader" | "open-failed" | "info-failed" | "gone" | "none";

export type ConnectResult =
  { ok: true; device: DeviceInfo } | { ok: false; device: null; error: ConnectError };

export interface HotkeyReport {
  type: "hotkeyStatus" | "hotkeyCalPoint";
  /** 0 none, 1 down, 2 move, 3 up. */
  status: number;
  index: number;
  x: number;
  y: number;
}

/** Something the firmware printed. */
export interface TextReport {
  type: "usbPrintf";
  text: string;
  /** Its first 32 bytes, as "48 69". */
  hex: string;
}

export type DeviceReport = HotkeyReport | TextReport;
