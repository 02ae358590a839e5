import { expect, test } from "vitest";
import { at, zero } from "../../document/vector.ts";
import { type Pose, poseAt } from "./pose.ts";
import { placeStraight, rulerOutline } from "./rulerGeometry.ts";
import { squareOutline } from "./setSquareGeometry.ts";
import { createSnapping, type Outline } from "./snapping.ts";

function instrument(pose: Pose, outline: Outline, z: number) {
  // The pose is read through made.at at each call, so a test can move the instrument in the middle
  // of a stroke. The length starts as NaN to tell one that was never shown from a shown 0.
  const made = {
    at: pose,
    length: Number.NaN,
    pose: () => made.at,
    outline: () => outline,
    z: () => z,
    showLength(dip: number) {
      made.length = dip;
    },
  };
  return made;
}

/** Its scale edge runs from (0, y) to (775.9, y). */
const ruler = (y = 0, scale = 1, z = 1) =>
  instrument({ ...poseAt(at(0, y + 48 * scale)), scale }, rulerOutline(placeStraight(zero)), z);
/** Its corners are (0, 0), (507, 0) and (0, -507) before it is turned. */
const square = (angle = 0) =>
  instrument({ ...poseAt(zero), angle }, squareOutline({ kind: "square45", horiz: 10 }), 1);

const sample = (x: number, y: number) => ({ x, y, pressure: 0.7 });

/** What becomes of a press with a pen 4 dip wide. */
function press(instruments: ReturnType<typeof instrument>[], x: number, y: number): string {
  const snapping = createSnapping(new Set(instruments));
  // A blocked press ends here and never begins a stroke. Otherwise half the pen's width, 2, is
  // passed on, which is why guided ink lies 2 outside the edge.
  if (snapping.blocks(sample(x, y))) return "blocked";
  snapping.begin(1, sample(x, y), 2);
  const ink = snapping.follow(1, sample(x, y));
  return snapping.tracking(1) ? `${Math.round(ink.x)} ${Math.round(ink.y)}` : "free";
}

// The reach of 18 outside stays the same under magnification, while the band inside grows with it:
// 12 deep is blocked at scale 1 and caught at 1.5. Being in a band beats being nearer, as with
// distances 14 and 11 in the last row. At y 1.9 the distances 1.9 and 2.1 differ by less than 0.5,
// so the higher z wins and the ink lies at 4 - 2 = 2. In the corner 4.8 and 5.2 are as good as
// equal too, but z is the same, so the first edge stays.
test.each([
  ["on the edge", [ruler()], 100, 0, "100 -2"],
  ["within reach", [ruler()], 100, -17, "100 -2"],
  ["beyond reach", [ruler()], 100, -20, "free"],
  ["just inside", [ruler()], 100, 9, "100 -2"],
  ["on the body", [ruler()], 100, 12, "blocked"],
  ["as deep inside a magnified one", [ruler(0, 1.5)], 100, 12, "100 -2"],
  ["beyond the reach of a magnified one", [ruler(0, 1.5)], 100, -20, "free"],
  ["before the end", [ruler()], -12, -5, "0 -2"],
  ["at the lower edge", [ruler()], 100, 98, "free"],
  ["below a leg", [square()], 200, 5, "200 2"],
  ["inside the other leg", [square()], 5, -200, "-2 -200"],
  ["at the long side", [square()], 257, -257, "255 -255"],
  ["at the leg of a turned one", [square(90)], -5, 200, "-2 200"],
  ["on a set square", [square()], 100, -100, "blocked"],
  ["in a corner, nearer the second edge", [square()], 3, -6, "-2 -6"],
  ["in a corner, about as near to both", [square()], 4.8, -5.2, "5 2"],
  ["between two, nearer the one below", [ruler(0, 1, 1), ruler(4, 1, 2)], 100, 1, "100 -2"],
  ["midway between two", [ruler(0, 1, 1), ruler(4, 1, 2)], 100, 1.9, "100 2"],
  ["in one's band and nearer to another", [ruler(0, 1.5), ruler(25, 1, 2)], 100, 14, "100 -2"],
])("a press %s", (_, instruments, x, y, outcome) => {
  expect(press(instruments, x, y)).toBe(outcome);
});

test("a guided pen stays on its edge wherever either goes, until the instrument is closed", () => {
  const guide = ruler();
  const instruments = new Set([guide]);
  const snapping = createSnapping(instruments);
  const follow = (x: number, y: number, pointerId = 1) => snapping.follow(pointerId, sample(x, y));
  snapping.begin(1, sample(300, -5), 2);
  // This pen goes down 50 above the edge, out of reach, so it gets no lock.
  snapping.begin(2, sample(300, -50), 2);
  expect(guide.length).toBe(0);

  // Only the way along the edge counts: from 300 to 400 is 100, however far below the pointer is.
  // The pressure comes through unchanged.
  expect([follow(400, 300), guide.length]).toEqual([sample(400, -2), 100]);
  // The ink stops at the end of the edge, at 0, which is 300 from where it began.
  expect([follow(-90, -40), guide.length]).toEqual([sample(0, -2), 300]);
  // The second pen is now within reach, but its press was free and so it stays free.
  expect(follow(300, -5, 2)).toEqual(sample(300, -5));
  // The edge lies 48 above the pose, so it moves to y 100 and the ink to 98.
  guide.at = poseAt(at(0, 148));
  expect(follow(200, 0)).toEqual(sample(200, 98));
  // The lock is still there, since end was not called, but it no longer holds once its instrument
  // has left the set.
  instruments.clear();
  expect(follow(200, 0)).toEqual(sample(200, 0));
});
