// The capture of a frame's raw data, for tools outside this program.

import type { Outcome } from "./outcome.ts";

export interface AnalysisSession {
  /** Packets are being taken. */
  active: boolean;
  frameTotal: number;
  packetCount: number;
  /** A name to propose, as "20260131_090500_C.dat"; empty before the first start. */
  fileName: string;
  /** The length of the frame's table, with which the file begins. */
  cfgLen: number;
}

type WithSession = { session: AnalysisSession };

/** What `analysis.get(action)` answers; both need a connected frame. */
export type AnalysisQuestions = {
  /** 0 is no dust. */
  dust(): Outcome<{ dust: number }>;
  session(): Outcome<WithSession>;
};

/** What `analysis.set(action, payload)` takes and answers; only "start" needs a connected frame. */
export type AnalysisActions = {
  /** "open_fail": the frame didn't answer. "mismatch": its table is too short. */
  start(): Outcome<WithSession, "busy" | "open_fail" | "mismatch">;
  /** Keeps the data. */
  stop(): { ok: true } & WithSession;
  clear(): { ok: true };
  /** Stops the capture too. */
  save(payload: {
    path: string;
  }):
    | ({ ok: true; bytes: number } & WithSession)
    | { ok: false; error: "no-data" | "no-path" }
    | { ok: false; error: "write-fail"; message: string };
};
