import { HOT_KEY_NO, type HotKeyCounts } from "../../../shared/vexilo/hotkeys.ts";

/** The order in which a frame numbers its keys; along a side they run from the top or from the left. */
export const SIDES = ["left", "up", "right", "down"] as const;
export type Side = (typeof SIDES)[number];

export interface SideKey {
  side: Side;
  /** Its place on that side, from 0. */
  index: number;
}

export const isUpright = (side: Side): side is "left" | "right" => side === "left" || side === "right";

/** Of each of the keys that share a span. */
export const keyLength = (span: number, count: number, gap: number): number =>
  count > 0 ? Math.floor((span - (count - 1) * gap) / count) : 0;

export const totalKeys = (counts: HotKeyCounts): number => SIDES.reduce((sum, side) => sum + counts[side], 0);

/** A key's position in this list is its number in the frame. */
export const keysInOrder = (counts: HotKeyCounts): SideKey[] =>
  SIDES.flatMap((side) => Array.from({ length: counts[side] }, (_, index) => ({ side, index })));

export const bySide = (count: (side: Side) => number): HotKeyCounts => ({
  left: count("left"),
  up: count("up"),
  right: count("right"),
  down: count("down"),
});

/** Cuts off the keys that a frame has no room for. */
export function withinFrame(counts: HotKeyCounts): HotKeyCounts {
  const kept = keysInOrder(counts).slice(0, HOT_KEY_NO);
  return bySide((side) => kept.filter((key) => key.side === side).length);
}
