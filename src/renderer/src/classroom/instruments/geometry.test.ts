/*
 * Checks the instruments' geometry without a DOM. Each case places an instrument, leads a gesture
 * through some points and compares the resulting state, or the scale, text or strokes derived from
 * it. The gestures are called directly, so the frame, its hooks and its pointer handling take no
 * part. Expected lengths are in dip unless divided by dipPerCm.
 */
import { describe, expect, test } from "vitest";
import type { Point } from "../../document/document.ts";
import { radians } from "../../document/rotatedBox.ts";
import { around, at, distance, plus, zero } from "../../document/vector.ts";
import { instrumentPen } from "../../ink/evenInk.ts";
import { arcStrokes, type Compass, hingeOf, placeCompass, spread, sweep } from "./compassGeometry.ts";
import {
  dipPerCm,
  type Gesture,
  localToInk,
  type Pose,
  poseAt,
  rotate,
  shownAngle,
  shownLength,
} from "./pose.ts";
import { enlarge, placeProtractor, swing } from "./protractorGeometry.ts";
import { placeStraight, rulerScale, stretch } from "./rulerGeometry.ts";
import { edgeScale, placeSquare, resize, scaleSpans, squareLegs } from "./setSquareGeometry.ts";

/** The instrument after a drag through these places. */
function dragged<State extends Pose>(
  from: State,
  gesture: Gesture<State>,
  start: Point,
  ...way: Point[]
): State {
  // The gesture is begun once and fed the points in order, because sweep keeps the last angle
  // between calls. Later changes override earlier ones, and an empty change leaves the earlier
  // value standing.
  const follow = gesture(from, start);
  return Object.assign({}, from, ...way.map(follow));
}

/** The same around its pivot, through these angles. */
function circled<State extends Pose>(from: State, gesture: Gesture<State>, ...angles: number[]): State {
  // The first angle is the press and the rest are moves. At 300 dip the pointer is well clear of
  // the pivot, near which rotate ignores it.
  const [start, ...way] = angles.map((angle) => around(from, radians(angle), 300));
  return dragged(from, gesture, start!, ...way);
}

/**
 * One decimal in closeTo allows a difference of less than 0.05.
 */
const near = (x: number, y: number) => ({ x: expect.closeTo(x, 1), y: expect.closeTo(y, 1) });

// The shown sign is the reverse of the screen's: 170 turned by 20 is 190, folded to -170 and shown
// as 170°. At -180 the fold gives 180, which reads -180°.
test.each([
  [0, 30.4, "-30°"],
  [0, -29.6, "30°"],
  [170, 20, "170°"],
  [-170, -10, "-180°"],
  [10, -10.2, "0°"],
])("at %d and turned by %d an instrument shows %s", (angle, turn, shown) => {
  expect(shownAngle(circled<Pose>({ ...poseAt(at(50, 70)), angle }, rotate, 100, 100 + turn).angle)).toBe(
    shown,
  );
});

// The last point lies about 0.7 dip from the pivot, within the limit of 1, so rotate returns no
// change and the 90 from the move before remains.
test("a pointer on the pivot leaves the angle as it last was", () => {
  expect(dragged(poseAt(zero), rotate, at(100, 0), at(0, 100), at(0.5, -0.5)).angle).toBe(90);
});

// Millimetres round to whole ones here: 123.96 reads 124. At scale 1.5 a drawn 15 cm covers only
// 10 of the ruler's own.
test.each([
  [12.396, "cm", 1, "12.4 cm"],
  [12.396, "mm", 1, "124 mm"],
  [12.04, "cm", 1, "12 cm"],
  [15, "cm", 1.5, "10 cm"],
] as const)("%d cm in %s at scale %d read %s", (cm, unit, scale, shown) => {
  expect(shownLength({ ...poseAt(zero), scale, unit, measureDip: cm * dipPerCm })).toBe(shown);
});

// The ruler points down the screen, so the 77 dip sideways must not count. Pulls are multiplied by
// the scale of 1.5; 3.7 cm more still ends on numeral 23, as only whole centimetres are numbered.
test("a ruler's end follows the pointer along it, between 10 and 40 cm", () => {
  const ruler = { ...placeStraight(zero), angle: 90, scale: 1.5 };
  const last = (down: number) =>
    rulerScale(dragged(ruler, stretch, zero, at(77, down)).length).numerals.at(-1)!.value;
  expect([0, 3 * 1.5 * dipPerCm, 3.7 * 1.5 * dipPerCm, -5000, 5000].map(last)).toEqual([20, 23, 23, 10, 40]);
});

describe("a set square", () => {
  test.each([
    ["square45", 507.04, 507.04, [9, 9, 13]],
    ["square30", 556.84, 321.51, [9, 5, 11]],
  ] as const)("%s is %d by %d and numbered up to %j", (kind, w, h, numbered) => {
    const square = placeSquare(kind, zero);
    expect(square).toMatchObject(near(-w / 2, h / 2));
    // A fixed numeral width stands in for numeralWidth, which needs a canvas to measure text.
    expect(scaleSpans(square).map((span) => edgeScale(span, () => 16).numerals.at(-1)!.value)).toEqual(
      numbered,
    );
  });

  test.each([
    ["square45", 6],
    ["square30", 8],
  ] as const)(
    "%s is resized from %d to 20 cm, the middle of its long side under the pointer",
    (kind, least) => {
      // Turned and magnified, so the gesture has to bring the pointer back into the square's own
      // frame. Pulling to where the middle would lie for 13 gives 13, while 1 and 30 stop at the
      // limits.
      const square = { ...placeSquare(kind, zero), angle: 40, scale: 1.5 };
      const middle = (horiz: number) => {
        const { w, h } = squareLegs({ kind, horiz });
        return localToInk(square, at(w / 2, -h / 2));
      };
      const pulled = (horiz: number) => dragged(square, resize, middle(10), middle(horiz)).horiz;
      expect([1, 13, 30].map(pulled)).toEqual([least, expect.closeTo(13, 1), 20]);
    },
  );
});

// The turn is counted on past the ends: from 90, a pointer led to 60 has gone 150, to 240, and the
// arm waits at 180. Back at 10 the count is 190 and it still waits; at -10 it is 170 and the arm
// follows.
describe("a protractor", () => {
  const protractor = placeProtractor(zero);

  // On screen the upright arm points to -90.
  test.each([
    [[-90, -59.7], 120],
    [[-90, 0, 60], 180],
    [[-90, 0, 60, 10], 180],
    [[-90, 0, 60, -10], 170],
    [[-90, 0, 90, 170, 200], 180],
    [[-90, -200], 0],
  ])("whose arm is led through %j has it at %d", (angles, degree) => {
    expect(circled(protractor, swing("ray2"), ...angles)).toMatchObject({ ray1: 0, ray2: degree });
  });

  // The pointer goes around at 80 dip from the vertex and comes out a quarter turn on. That turn
  // is not made up afterwards, so the arm stays at 90.
  test("keeps its arm still while the pointer is near the vertex", () => {
    const way = [at(0, -400), at(0, -80), at(80, 0), at(400, 0)].map((offset) => plus(protractor, offset));
    expect(dragged(protractor, swing("ray2"), way[0]!, ...way).ray2).toBe(90);
  });

  test("is 7 to 16 cm in radius", () => {
    const cm = (x: number) => dragged(protractor, enlarge, zero, at(x, 0)).radius / dipPerCm;
    expect([-900, 900].map(cm)).toEqual([7, 16]);
  });
});

describe("a compass", () => {
  const compass = placeCompass(zero);
  const strokesOf = (swept: Compass, penSize = 2) =>
    arcStrokes(swept, instrumentPen({ penColor: "red", penSize }));

  // At the widest the hinge is 48 dip above the line from needle to pencil, half the radius along.
  test("stands around the middle, and opens from 1 cm until its hinge is low", () => {
    expect(compass).toMatchObject(near(-159.43, 190.45));
    const opened = (x: number) => dragged(compass, spread, zero, at(x, 0)).radius;
    expect(opened(-900)).toBe(dipPerCm);
    expect(hingeOf(opened(900))).toEqual(near(374.89, -48));
  });

  // Held at 150 and led to 60, the compass turns by -90. The pencil goes from the left of the
  // needle to below it, so each point must lie in that quarter.
  test("draws from where its pencil was, the way it turned, wherever it was held", () => {
    const [arc, dot] = strokesOf(circled({ ...compass, angle: 180 }, sweep, 150, 60), 6);
    expect([arc!.points[0], arc!.points.at(-1)]).toMatchObject([
      near(compass.x - compass.radius, compass.y),
      near(compass.x, compass.y + compass.radius),
    ]);
    expect(arc!.points.every(({ x, y }) => x < compass.x + 0.01 && y > compass.y - 0.01)).toBe(true);
    expect(dot!.points).toEqual([{ x: compass.x, y: compass.y, pressure: 0.5, width: expect.closeTo(9.72) }]);
  });

  // 1.5° is under the least arc of 2°. Turns of 100° stay below the half turn at which the
  // shortest way would flip. They add up to 400, cut to 360 for drawing: 475 steps, hence 476
  // points.
  test("draws nothing for a nudge, and one circle for more than a turn", () => {
    expect(strokesOf(circled(compass, sweep, 0, 1.5))).toEqual([]);
    const swept = circled(compass, sweep, 0, 100, 200, 300, 400);
    const { points } = strokesOf(swept)[0]!;
    expect(swept.angle).toBeCloseTo(40);
    expect(points).toHaveLength(476);
    expect(distance(points[0]!, points.at(-1)!)).toBeCloseTo(0);
  });
});
