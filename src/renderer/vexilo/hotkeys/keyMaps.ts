// What the keys do, as the page holds it: a combination and an action for each.

import { HOT_KEY_NO, type HotKeyPage, type KeySlot, NO_ACTION } from "../../../shared/vexilo/hotkeys.ts";
import { state } from "../core/state.ts";
import { t } from "../core/texts.ts";
import { bySide, totalKeys } from "./keyOrder.ts";
import { ACTIONS, KEY_TABLE } from "./tables.ts";

const emptyCombo = (): KeySlot[] => Array.from({ length: 4 }, () => ({ index: 0, code: 0 }));

/** One entry for each key that is counted and that the frame has room for. */
export function ensureKeyMaps(): void {
  const { hk } = state;
  const length = Math.min(totalKeys(hk), HOT_KEY_NO);
  hk.combos = Array.from({ length }, (_, key) => hk.combos[key] ?? emptyCombo());
  hk.actionIds = Array.from({ length }, (_, key) => hk.actionIds[key] ?? NO_ACTION);
}

export function applyHotkeyPage(page: Omit<HotKeyPage, "ok">): void {
  const { combos, actionIds, actionIdSupported, showModes } = page;
  Object.assign(
    state.hk,
    bySide((side) => page[side]),
    { combos, actionIds, actionIdSupported, showModes },
  );
  ensureKeyMaps();
}

export const comboLabel = (combo: KeySlot[]): string =>
  combo
    .filter(({ index }) => index !== 0)
    .map(({ index }) => KEY_TABLE[index]?.name ?? `#${index}`)
    .join(" + ");

/** The last row for an id that names no action. */
export const actionRow = (id: number) => ACTIONS.find((row) => row.id === id) ?? ACTIONS.at(-1)!;

export function actionLabel(id: number): string {
  const { key, fallback } = actionRow(id);
  return t(key) === key ? fallback : t(key);
}
