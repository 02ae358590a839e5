// The signal test: what each lamp of the frame receives.

import type { DeviceInfo } from "./device.ts";
import type { Outcome } from "./outcome.ts";

/** As ledStart: read every lamp of the side. */
export const ALL_LAMPS = 0xfff;
/** How many values one report holds. */
export const CHUNK_LAMPS = 55;

export interface SignalRequest {
  /** The series' name in the answer. */
  key: string;
  /** 0 X, 1 Y. */
  coord: number;
  /** 0 value, 1 standard, 2 power. */
  dataKind: number;
  /** 0 forward, 1 middle, 2 backward; 3 and 4 are further forward and backward directions. */
  dir: number;
  lampNo: number;
  /** Reads only the chunk that begins at this lamp, and answers it merged into `previous`. */
  ledStart?: number | undefined;
  previous?: readonly number[] | undefined;
}

export interface SignalOrder {
  requests?: readonly SignalRequest[];
  /** Switches the touch output after the signals were read. */
  touchEn?: boolean | null | undefined;
  autoCheck?: boolean | undefined;
  autoCheckMode?: number | undefined;
}

/** The frame's own verdict on its lamps. */
export interface AutoCheckResult {
  /** Signed; 0 is a pass. */
  bError: number;
  /** 0 X, else Y. */
  iDir: number;
  /** 0 a transmitting lamp, else a receiving one. */
  iLedAtt: number;
  iLedStart: number;
  iLedEnd: number;
}

export interface SignalReading {
  /** Values from 0 to 255 under each request's key; empty after a failure. */
  series: Record<string, number[]>;
  ms: number;
  stats: { chunks: number; requests: number };
  /** Only when it was asked for; null when the frame gave no verdict. */
  autoCheck?: AutoCheckResult | null;
}
export type SignalFrame = Outcome<SignalReading>;

export interface LedPosRequest {
  coord?: number;
  dir?: number;
  /** The lamp, from 0. */
  textNo?: number;
}

/** Where the transmitter (T) and the receiver (R) of a signal sit. */
export interface LedPos {
  iTPos: number;
  iTBoard: number;
  iRPos: number;
  iRBoard: number;
  /** 1: the numbers are the frame's own for its boards and lamps. */
  iMode: number;
  iSelectInfo: number;
  iTIndex: number;
  iRIndex: number;
  /** The side that was asked for. */
  iDir: number;
}

export interface ColumnPrepOptions {
  showAll?: boolean | undefined;
  /** Left as it is when absent. */
  touchEn?: boolean | null | undefined;
}

export type ColumnPrep = Outcome<
  {
    /** Read anew; with "info-failed" what was known before. */
    device: DeviceInfo;
    /** The shown values are to be smoothed. */
    avgValue: boolean;
    /** Of the MCU's core, in volts; 0 when not read. */
    voltage: number;
    voltageOk: boolean;
  },
  "info-failed"
>;
