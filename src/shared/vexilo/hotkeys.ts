// The keys along a frame's edges. They are numbered from 0: left side, top, right side, bottom.

import type { Outcome } from "./outcome.ts";

/** How many a frame can have. */
export const HOT_KEY_NO = 50;
export const NO_ACTION = 255;

/** A key's place in the frame's touch units. */
export interface HotKeyRect {
  /** Not 0 when the key exists. */
  enable: number;
  topLeftX: number;
  topLeftY: number;
  bottomRightX: number;
  bottomRightY: number;
}

/** One of the four keyboard keys of a combination; both 0 when it is empty. */
export interface KeySlot {
  /** Its row in the pages' table of keys. */
  index: number;
  /** Its HID usage, or a modifier's bit. */
  code: number;
}

export interface HotKeyCounts {
  left: number;
  right: number;
  down: number;
  up: number;
}

export interface HotKeyPage extends HotKeyCounts {
  ok: true;
  /** False when the frame told no counts and these are a guess, which must not be written back unasked. */
  countsRead: boolean;
  actionIdSupported: boolean;
  /** The firmware knows the layout modes. */
  showModes: boolean;
  /** HOT_KEY_NO of each. */
  keys: HotKeyRect[];
  combos: KeySlot[][];
  actionIds: number[];
  enabledCount: number;
}

/** What `hotkey.set(action, payload)` takes and answers; `ok` means that the frame answered every write. */
export type HotkeyActions = {
  apply(payload: Partial<HotKeyCounts>): Outcome<HotKeyCounts>;
  /** For the keys from 0 on. */
  setCodes(payload: { combos: readonly (readonly KeySlot[])[] }): Outcome;
  setActions(payload: { actionIds: readonly number[] }): Outcome;
  /** Switches the frame into the mode in which its keys are calibrated, and out of it. */
  setCal(payload: { value: boolean }): Outcome;
  setInfo(payload: { index: number; key?: HotKeyRect }): Outcome;
  /** Writes the frame's keys with these counts; rejects when the file can't be written. */
  export(payload: { path: string } & HotKeyCounts): Outcome<unknown, "no-path">;
  /** "bad-file": not a file of hotkeys, and nothing was changed. Rejects when the file can't be read. */
  import(payload: { path: string }): Outcome<Omit<HotKeyPage, "ok">, "no-path" | "bad-file">;
  reload(): Outcome<Omit<HotKeyPage, "ok">>;
};
