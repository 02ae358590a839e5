// The hotkey guide's plan: where the keys are drawn, and the points that the person is led through.

import type { HotKeyCounts } from "../../../shared/vexilo/hotkeys.ts";
import type { HotkeyMode } from "../core/state.ts";
import { DESIGN_H } from "../ui/designGrid.ts";
import { isUpright, keyLength, keysInOrder, type Side, type SideKey } from "./keyOrder.ts";

interface Rect {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export interface HotkeyCalKey extends SideKey, Rect {}

/** The corners face the middle of the screen: where a side's row of keys begins, and where it ends. */
const TARGETS = {
  left: { corner: "left_tr", centre: "left_c", end: "left_br", x: "right" },
  right: { corner: "right_tl", centre: "right_c", end: "right_bl", x: "left" },
  up: { corner: "up_bl", centre: "up_c", end: "up_br", y: "bottom" },
  down: { corner: "down_tl", centre: "down_c", end: "down_tr", y: "top" },
} as const;
type Target = "corner" | "centre" | "end";

interface HotkeyCalStep {
  tip: `vexilo.hk.tip.${(typeof TARGETS)[Side][Target]}`;
  /** The key's number on its side, for the tip. */
  number: number;
  x: number;
  y: number;
}

export interface HotkeyCalPlan {
  /** None without keys. */
  steps: HotkeyCalStep[];
  /** In the frame's order. */
  keys: HotkeyCalKey[];
  /** The radius of the smallest dot. */
  pulseR: number;
}

/** The keys of one side. `across` and `depth` are measured from the screen's edge on that side. */
interface Strip {
  start: number;
  length: number;
  gap: number;
  across: number;
  depth: number;
}

function equalSpaceStrip(side: Side, counts: HotKeyCounts, W: number, H: number): Strip {
  const count = counts[side];
  const gap = 5;
  if (isUpright(side))
    return { start: 80, length: keyLength(H - 160, count, gap), gap, across: 10, depth: 80 };
  let start = counts.left > 0 ? 110 : 40;
  let end = W - (counts.right > 0 ? 110 : 40);
  if (end <= start + count) [start, end] = [40, W - 40];
  return { start, length: Math.max(20, keyLength(end - start, count, gap)), gap, across: 36, depth: 70 };
}

/** These two modes were designed on 1024 by 768, unlike the rest of the tool. */
const perKeyScale = (W: number, H: number) => ({
  sx: (design: number) => Math.round((design * W) / 1024),
  sy: (design: number) => Math.round((design * H) / 768),
});

function perKeyStrip(side: Side, counts: HotKeyCounts, W: number, H: number): Strip {
  const { sx, sy } = perKeyScale(W, H);
  const count = counts[side];
  const depth = sx(60);
  const start = isUpright(side) ? sy(60) : sx(50) + depth + sx(80);
  const span = (isUpright(side) ? H : W) - 2 * start;
  const spare = span - count * sx(44);
  const isTight = count > 1 && span > 0 && spare < (count - 1) * sy(48);
  const gap = isTight ? Math.max(sy(10), Math.floor(spare / (count - 1))) : sy(48);
  const length = Math.max(1, keyLength(span, count, gap));
  return { start, length, gap, across: isUpright(side) ? sx(50) : sy(60), depth };
}

function keyRect({ side, index }: SideKey, strip: Strip, W: number, H: number): Rect {
  const { start, length, gap, across, depth } = strip;
  const along = start + index * (length + gap);
  const near = { left: across, up: across, right: W - across - depth, down: H - across - depth }[side];
  return isUpright(side)
    ? { left: near, right: near + depth, top: along, bottom: along + length }
    : { left: along, right: along + length, top: near, bottom: near + depth };
}

function stepAt(key: HotkeyCalKey, target: Target): HotkeyCalStep {
  const targets = TARGETS[key.side];
  const named = { tip: `vexilo.hk.tip.${targets[target]}`, number: key.index + 1 } as const;
  if (target === "centre") return { ...named, x: (key.left + key.right) / 2, y: (key.top + key.bottom) / 2 };
  return "x" in targets
    ? { ...named, x: key[targets.x], y: target === "corner" ? key.top : key.bottom }
    : { ...named, x: target === "corner" ? key.left : key.right, y: key[targets.y] };
}

const cornerAndCentre = (key: HotkeyCalKey) => [stepAt(key, "corner"), stepAt(key, "centre")];

/** The sides come in another order here than the keys do. */
const equalSpaceSteps = (keys: HotkeyCalKey[]) =>
  (["left", "right", "up", "down"] as const).flatMap((side) => {
    const own = keys.filter((key) => key.side === side);
    return own[0] ? [...cornerAndCentre(own[0]), stepAt(own.at(-1)!, "end")] : [];
  });

export function buildHotkeyCalPlan(
  counts: HotKeyCounts,
  mode: HotkeyMode,
  W: number,
  H: number,
): HotkeyCalPlan {
  const strip = mode === "equal-space" ? equalSpaceStrip : perKeyStrip;
  const keys = keysInOrder(counts).map((key) => ({
    ...key,
    ...keyRect(key, strip(key.side, counts, W, H), W, H),
  }));
  if (mode === "equal-space") return { keys, steps: equalSpaceSteps(keys), pulseR: 5 };
  const steps = keys.flatMap((key) =>
    mode === "silk" || key.index === 0 ? cornerAndCentre(key) : [stepAt(key, "centre")],
  );
  return { keys, steps, pulseR: Math.max(4, Math.round(perKeyScale(W, H).sy(10) / 2)) };
}

/** All keys are drawn as printed, and only the one with this number in the frame is touched. */
export function buildSingleKeyPlan(
  counts: HotKeyCounts,
  deviceIndex: number,
  W: number,
  H: number,
): HotkeyCalPlan {
  const plan = buildHotkeyCalPlan(counts, "silk", W, H);
  const key = plan.keys[deviceIndex];
  return { ...plan, steps: key ? cornerAndCentre(key) : [] };
}

/** The guide's text and its two buttons, in px. */
export function overlayBtnMetrics(H: number) {
  const fontH = Math.max(14, Math.round((18 * H) / DESIGN_H));
  const btnH = Math.max(40, fontH + 18);
  return {
    fontH,
    btnH,
    btnW: Math.max(120, Math.round((btnH * 152) / 52)),
    gap: Math.max(8, Math.round(btnH / 6)),
  };
}
