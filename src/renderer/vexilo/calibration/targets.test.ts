/*
 * Checks the geometry of the calibration targets and the timing of a held press, without a page or
 * a frame. Screen points go through the conversion to the frame's units, and the results are
 * compared with default points or judged by the plausibility checks. Most tables hold a case on
 * each side of a limit, so a changed constant or comparison shows up here.
 */
import { describe, expect, test } from "vitest";
import { seededNumbers } from "../../../../test/support/seeded.ts";
import type { StagePoint } from "../stage/stage.ts";
import { STILL_TICK_MS, shakeOf, watchStillness } from "./stillness.ts";
import {
  cal2FromCorners,
  cal9PointFromScreen,
  calNTargets,
  defaultCalNPts,
  isGrid,
  isRectangle,
  pressureTargetAt,
  TOUR,
  trimDelta,
} from "./targets.ts";

const screen = { width: 1920, height: 1080 };
const text = (points: { x: number; y: number }[], radix = 10) =>
  points.map(({ x, y }) => `${x.toString(radix)},${y.toString(radix)}`).join(" ");

describe("the 4- and 9-point screens", () => {
  test.each([
    [false, "80,80 f80,80 f80,f80 80,f80 800,800 80,800 800,80 f80,800 800,f80"],
    [true, "2aa,2aa d56,2aa d56,d56 2aa,d56 800,800 2aa,800 800,2aa d56,800 800,d56"],
  ])("begin with the frame's default points (Win10/11: %s)", (win10, points) => {
    // In hex, because the insets are easy to see there: 4096 / 32 is 0x80 and leaves 0xf80 on the
    // far side, while 4096 / 6 rounds down to 0x2aa and leaves 0xd56.
    expect(text(defaultCalNPts(9, win10), 16)).toBe(points);
  });

  test("lead clockwise around the screen and end in its centre", () => {
    const targets = calNTargets(9, true, screen);
    expect(text(TOUR[9].map((slot) => targets[slot]!))).toBe(
      "320,180 960,180 1600,180 1600,540 1600,900 960,900 320,900 320,540 960,540",
    );
  });

  test.each([
    { reverse: 0, rotation: 0, slot: 0, point: { x: 256, y: 257 } },
    { reverse: 0, rotation: 1, slot: 0, point: { x: 256, y: 257 } },
    { reverse: 1, rotation: 0, slot: 1, point: { x: 3840, y: 257 } },
    { reverse: 0, rotation: 2, slot: 2, point: { x: 3840, y: 3839 } },
    { reverse: 1, rotation: 2, slot: 3, point: { x: 256, y: 3839 } },
  ])("a missed first target moves only slot $slot (mirror $reverse, turns $rotation)", (row) => {
    for (const count of [4, 9] as const) {
      // 120,68 becomes 256,257 in the frame's units, as 68 * 4096 / 1080 is cut from 257.9.
      // Mirroring makes x 3840 and moves the point to slot 1; a half turn after that gives
      // 256,3839 in slot 3. A single quarter turn changes nothing.
      const held = calNTargets(count, false, screen).with(0, { x: 120, y: 68 });
      expect(cal9PointFromScreen(held, screen, row)).toEqual(
        defaultCalNPts(count, false).with(row.slot, row.point),
      );
    }
  });
});

// The shorter side must be at least 256 units. The second row leaves only 138 by 112, and the
// third is 3072 wide but 88 high.
test.each([
  ["opposite corners of a turned frame", [900, 300], [400, 700], true],
  ["twice the same target", [512, 512], [650, 400], false],
  ["the wrong corner", [512, 512], [3584, 600], false],
] as const)("two points at %s are a display's: %s", (_where, [x, y], [otherX, otherY], expected) => {
  expect(isRectangle(cal2FromCorners({ x, y }, { x: otherX, y: otherY }))).toBe(expected);
});

test.each([4, 9] as const)(
  "of %i points one at another target shows, and a careless hand doesn't",
  (count) => {
    const { below } = seededNumbers(count);
    const targets = calNTargets(count, false, screen);
    const inUnits = (points: StagePoint[]) =>
      cal9PointFromScreen(points, screen, { reverse: 0, rotation: 0 });
    // As it is, mirrored, half turned, and with the axes swapped; the last scales by 16:9 so that
    // the points still fill the screen.
    for (const turn of [
      ({ x, y }: StagePoint) => ({ x, y }),
      ({ x, y }: StagePoint) => ({ x: screen.width - x, y }),
      ({ x, y }: StagePoint) => ({ x: screen.width - x, y: screen.height - y }),
      ({ x, y }: StagePoint) => ({ x: (y * 16) / 9, y: (x * 9) / 16 }),
    ]) {
      const careless = targets
        .map(turn)
        .map(({ x, y }) => ({ x: x + below(60) - 30, y: y + below(60) - 30 }));
      expect(isGrid(inUnits(careless))).toBe(true);
      for (const [slot] of targets.entries()) {
        // The slot's own point is taken out, so each replacement belongs to another target. Slot 1
        // on top of slot 0 leaves the corners no area, whereas a wrong slot 2 is caught by its
        // distance from where the other three expect it.
        for (const other of careless.toSpliced(slot, 1)) {
          expect(isGrid(inUnits(careless.with(slot, other)))).toBe(false);
        }
      }
    }
  },
);

test.each([
  ["x1", -1, false, { dx1: 5 }],
  ["x2", 1, false, { dx2: -5 }],
  ["x1", -1, true, { dx2: -5 }],
  ["x2", 1, true, { dx1: 5 }],
  ["y1", -1, true, { dy1: 5 }],
  ["y2", 1, true, { dy2: -5 }],
] as const)("trimming edge %s by %i (mirrored: %s) sends %o", (edge, way, mirrored, delta) => {
  expect(trimDelta(edge, way, 5, mirrored)).toEqual({ dx1: 0, dx2: 0, dy1: 0, dy2: 0, ...delta });
});

// The crossings are 120 px apart both ways here. A distance of 10 px on both axes still hits and
// 11 px on one misses; the screen's own corner has no target.
test.each([
  [130, 110, { ix: 1, iy: 1 }],
  [1800, 960, { ix: 15, iy: 8 }],
  [131, 120, undefined],
  [0, 0, undefined],
])("the pressure target at %i, %i is %o", (x, y, expected) => {
  const target = pressureTargetAt({ x, y }, screen);
  expect(target && { ix: target.ix, iy: target.iy }).toEqual(expected);
});

test.each([
  ["mouse", 3, 800],
  ["mouse", 4, 1220],
  ["touch", 28, 800],
  ["pen", 28, 800],
  ["touch", 29, 1220],
])("a %s that strays %i px after 400 ms is still after %i ms", (type, stray, expected) => {
  const isStill = watchStillness({ x: 0, y: 0 }, shakeOf(type));
  let ms = STILL_TICK_MS;
  // Ticks come every 20 ms, so 800 ms takes 40 of them. A stray too far is first seen at 420 ms
  // and starts the count again from there, hence 1220. Both axes stray at once because the limit
  // holds for each axis, not for the diagonal.
  while (!isStill(ms > 400 ? { x: stray, y: -stray } : { x: 0, y: 0 })) ms += STILL_TICK_MS;
  expect(ms).toBe(expected);
});
