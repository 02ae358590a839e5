// The tool's three windows and the file dialogs they open.

import type { CalModeKey } from "./calibration.ts";

export type CalibScreen = CalModeKey | "trim" | "pressure";

export interface CalibWindowOptions {
  /** "2" when absent. */
  mode?: CalibScreen;
  /** The frame's Win10/11 flag, by which the 4- and 9-point targets lie. */
  win10?: boolean;
}

/** The query of a page's address, which is all that a window is told by the one that opens it. */
export type WindowQuery = {
  lang: string;
  /** Test and calibration window: connect without the picker, calibrate without a frame. */
  uiTest?: "1";
  /** Calibration window only. */
  mode?: CalibScreen;
  win10?: "1";
};

export interface FileFilter {
  name: string;
  /** Without the dot. */
  extensions: string[];
}

export interface OpenFileOptions {
  title?: string;
  filters?: FileFilter[];
}

export interface SaveFileOptions extends OpenFileOptions {
  defaultPath?: string;
}

export type SavedText =
  | { ok: true; path: string }
  | { ok: false; error: "cancelled" }
  | { ok: false; error: "write-fail"; message: string };
