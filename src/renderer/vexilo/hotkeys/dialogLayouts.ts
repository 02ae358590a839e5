// Where everything stands in the three hotkey dialogs, in pixels from the corner of the box with its title bar.

import type { Bounds } from "../../../shared/size.ts";
import { HOT_KEY_NO, type HotKeyCounts } from "../../../shared/vexilo/hotkeys.ts";
import type { Scale } from "../ui/designGrid.ts";
import { keysInOrder, SIDES, type Side } from "./keyOrder.ts";

/**
 * Only the part of the scale that is used here: sx and sy turn design lengths into pixels, while
 * fontH is used as it is and never scaled again.
 */
type DialogScale = Pick<Scale, "sx" | "sy" | "fontH">;

export type Box = Bounds;

export interface DialogLayout {
  dlg: { w: number; h: number };
  titleH: number;
  cancel: Box;
  ok: Box;
}

interface HotkeySlot extends Box {
  /**
   * The key's place in the frame's order over all sides, counted from 0; the dialog uses it to
   * find the key's value.
   */
  deviceIndex: number;
  /** Its number on its side, from 1. */
  displayNo: number;
  side: Side;
}

interface HotkeySideLabel extends Box {
  side: Side;
}

interface HotkeyConfigLayout extends DialogLayout {
  slots: HotkeySlot[];
  labels: HotkeySideLabel[];
}

interface KeyCodeDlgLayout extends DialogLayout {
  edits: { number: Box; edit: Box; plus: Box }[];
  list: Box;
}

interface ActionPickDlgLayout extends DialogLayout {
  list: Box;
}

/** Rows in a column. */
const HOT_KEY_NO_ONE_MAX = HOT_KEY_NO / 2;

/**
 * Design lengths, to be scaled before use. col2R is a right edge and not a width: the second
 * column is 581 - 361 = 220 wide, against 200 for the first.
 */
const HKCFG = {
  dlgW: 710,
  dlgH: 690,
  titleH: 40,
  listTop: 50,
  col1X: 80,
  col2X: 361,
  col2R: 581,
  labelX1: 20,
  labelX2: 301,
  keyW: 200,
  keySpace: 4,
  indexSpace: 2,
  btnW: 75,
  btnH: 30,
  cancelX: 600,
  cancelY: 585,
  okY: 620,
};

const scaled =
  ({ sx, sy }: DialogScale) =>
  (x: number, y: number, w: number, h: number): Box => ({ x: sx(x), y: sy(y), w: sx(w), h: sy(h) });

/**
 * Grows with the font, so that the text isn't cut off when the window is scaled down further than
 * the letters are.
 */
const combinationKeyHeight = ({ fontH, sy }: DialogScale) => Math.max(sy(21), fontH + sy(2));

/** Two columns of slots, with a blank row between the sides. The first side with keys stays in the first column. */
export function layoutHotkeyConfig(counts: HotKeyCounts, scale: DialogScale): HotkeyConfigLayout {
  const { sx, sy } = scale;
  const h = combinationKeyHeight(scale);
  const space = sy(HKCFG.keySpace);
  // Sides without keys are left out, so they cost no blank row.
  const groups = SIDES.filter((side) => counts[side] > 0);
  const first = { x: sx(HKCFG.col1X), w: sx(HKCFG.keyW), labelX: sx(HKCFG.labelX1) };
  const second = { x: sx(HKCFG.col2X), w: sx(HKCFG.col2R) - sx(HKCFG.col2X), labelX: sx(HKCFG.labelX2) };
  const labels: HotkeySideLabel[] = [];

  const slots = keysInOrder(counts).map(({ side, index }, deviceIndex): HotkeySlot => {
    const before = groups.indexOf(side);
    // Each earlier side with keys adds one blank row. If the first side has 3 keys, the next
    // side's first key has deviceIndex 3 and `before` 1, so it gets row 4 and row 3 stays empty.
    const row = deviceIndex + before;
    const wraps = before > 0 && row >= HOT_KEY_NO_ONE_MAX;
    const { x, w, labelX } = wraps ? second : first;
    // Rows past the first column start again at the top: row HOT_KEY_NO_ONE_MAX becomes row 0 of
    // the second.
    const rowY = sy(HKCFG.listTop) + (wraps ? row - HOT_KEY_NO_ONE_MAX : row) * (h + space);
    // One label for each side, beside its first key, so it stays in that key's column even when
    // the rest of the side wraps into the next.
    if (index === 0) {
      labels.push({ side, x: labelX, y: rowY + (before > 0 ? sy(HKCFG.indexSpace) : 0), w: x - labelX, h });
    }
    // Keys of the left side, and those of the upper side in the second column, sit exactly on
    // their row. The others are moved down by one key space.
    const flush = side === "left" || (side === "up" && wraps);
    return { deviceIndex, displayNo: index + 1, side, x, y: rowY + (flush ? 0 : space), w, h };
  });

  const button = (y: number) => scaled(scale)(HKCFG.cancelX, y, HKCFG.btnW, HKCFG.btnH);
  return {
    dlg: { w: sx(HKCFG.dlgW), h: sy(HKCFG.dlgH) },
    titleH: sy(HKCFG.titleH),
    slots,
    labels,
    cancel: button(HKCFG.cancelY),
    ok: button(HKCFG.okY),
  };
}

export function layoutKeyCodeDlg(scale: DialogScale): KeyCodeDlgLayout {
  const { sx, sy, fontH } = scale;
  const box = scaled(scale);
  const h = Math.max(sy(25), fontH + sy(6));
  const cancel = box(60, 350, 75, 30);
  return {
    dlg: { w: sx(450), h: sy(500) },
    titleH: sy(40),
    edits: [0, 1, 2, 3].map((slot) => {
      // Fields are one height plus a scaled 30 apart. The plus sign stands in that gap, 5 below
      // the field and 20 high, and is 12 px wide at any scale: unscaled, its x is 50 + 50 - 6 =
      // 94, which centres it on 100.
      const y = sy(70) + slot * (h + sy(30));
      return {
        number: { x: sx(10), y, w: sx(40), h },
        edit: { x: sx(50), y, w: sx(100), h },
        plus: { x: sx(50) + sx(100) / 2 - 6, y: y + h + sy(5), w: 12, h: sy(20) },
      };
    }),
    list: box(180, 50, 240, 430),
    cancel,
    ok: { ...cancel, y: cancel.y + 2 * sy(30) },
  };
}

/**
 * Unlike in the other two dialogs, the buttons stand side by side, below the list, which ends at
 * 460 of 560 in design lengths.
 */
export function layoutActionPickDlg(scale: DialogScale): ActionPickDlgLayout {
  const box = scaled(scale);
  return {
    dlg: { w: scale.sx(420), h: scale.sy(560) },
    titleH: scale.sy(40),
    list: box(10, 50, 400, 410),
    cancel: box(220, 490, 80, 28),
    ok: box(320, 490, 80, 28),
  };
}
