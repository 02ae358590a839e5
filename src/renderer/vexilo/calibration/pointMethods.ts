/*
 * Supplies the steps in which the 2-point and the 4- or 9-point calibration differ, and hands them
 * to createPointScreen, which runs them. For each it prepares the frame, sends default points,
 * takes one point per target and computes the result. The points gathered so far live in the
 * closure of each opened screen, and a new round overwrites them step by step.
 */
import type { CalPoint } from "../../../shared/vexilo/calibration.ts";
import type { StagePoint } from "../stage/stage.ts";
import { element } from "../ui/dom.ts";
import { callSet, isCalibUiTest } from "./actions.ts";
import { createPointScreen, type PointMethod } from "./pointScreen.ts";
import { type Finish, obeyed, type Screen } from "./screen.ts";
import {
  cal2FromCorners,
  cal2Targets,
  cal9PointFromScreen,
  calNTargets,
  DEFAULT_CAL2,
  defaultCalNPts,
  isGrid,
  isRectangle,
  type Orientation,
  TOUR,
  toDeviceUnits,
} from "./targets.ts";

/**
 * A count of 3 gives the radii 2, 15 and 30; the innermost would otherwise be 0.
 */
const RING_STEP = 15;

const ringsUpTo = (count: number) =>
  Array.from({ length: count }, (_, ring) => Math.max(2, RING_STEP * ring));

/** Takes the frame's own coordinates, so it works however wrong the touches land on the screen. */
export function openCal2(finish: Finish): Screen {
  const corners: CalPoint[] = [];
  const method: PointMethod = {
    modeKey: "2",
    targets: cal2Targets,
    cross: { x: 100, y: 100, width: 1 },
    // Grows from one ring to five, then starts again.
    rings: (tick) => ringsUpTo(1 + (tick % 5)),
    async prepare(again) {
      if (again) await obeyed(await callSet("reset", { modeKey: "2" }), "vexilo.cal.reset_fail");
    },
    sendDefaults: () => callSet("sendCal2", DEFAULT_CAL2),
    isRaw: true,
    async take(step, at, size) {
      // The pointer's place matters only in the UI test, where it stands in for a frame that
      // doesn't answer. Otherwise a failed read means pressing the same target again.
      const raw = await callSet("getDeviceCoord");
      if (!raw.ok && !isCalibUiTest()) return false;
      corners[step] = raw.ok ? raw : toDeviceUnits(at, size);
      return true;
    },
    async compute() {
      const data = cal2FromCorners(corners[0]!, corners[1]!);
      // Null sends the person back to the first target.
      return isRectangle(data) ? () => callSet("saveCal2", data) : null;
    },
  };
  return createPointScreen(method, finish);
}

/** Takes the places on the screen where touches land while the frame has its default points. */
export function openCalMulti(modeKey: "4" | "9", win10: boolean, finish: Finish): Screen {
  const count = modeKey === "9" ? 9 : 4;
  const send = (pts: CalPoint[]) => callSet(`sendCal${modeKey}`, { pts });
  const bySlot: StagePoint[] = [];
  let orientation: Orientation = { reverse: 0, rotation: 0 };
  const method: PointMethod = {
    modeKey,
    targets(size) {
      // Targets are numbered by slot but visited in TOUR order; take uses the same TOUR entry to
      // put each point back into its slot.
      const targets = calNTargets(count, win10, size);
      return TOUR[count].map((slot) => targets[slot]!);
    },
    cross: { x: 220, y: 175, width: 2 },
    // Drops the innermost ring, so ticks 0 and 1 of each six show none and tick 5 shows 15, 30, 45
    // and 60.
    rings: (tick) => ringsUpTo(tick % 6).slice(1),
    async prepare() {
      const reply = await callSet("getOrient");
      // Without an answer the last known orientation stays, at first no reversal and no rotation.
      if (reply.ok) orientation = reply;
    },
    sendDefaults: () => send(defaultCalNPts(count, win10)),
    async take(step, { x, y }) {
      bySlot[TOUR[count][step]!] = { x: Math.round(x), y: Math.round(y) };
      return true;
    },
    async compute(size) {
      const pts = cal9PointFromScreen(bySlot, size, orientation);
      if (!isGrid(pts)) return null;
      // In force at once, so that the question's buttons can be hit. Saving sends them again.
      await send(pts);
      return () => callSet("saveCalN", { modeKey, pts });
    },
  };
  const tip = element("p", { class: "cal-tip", dir: "auto", "data-text": "vexilo.cal.landscape_only" });
  return createPointScreen(method, finish, tip);
}
