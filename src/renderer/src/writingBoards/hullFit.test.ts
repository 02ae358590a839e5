/*
 * Feeds synthetic outlines of a rotated rectangle to `tryFit` and checks the rectangle that comes
 * back. A track carries angle and size from one outline to the next, so the order and number of
 * outlines decide the results. Single fits start from an empty track, while the steadiness,
 * turning and resizing cases run whole sequences through one.
 */
import { describe, expect, it } from "vitest";
import { seededNumbers } from "../../../../test/support/seeded.ts";
import type { Point, RotatedBox } from "../document/document.ts";
import { boxCorners } from "../document/rotatedBox.ts";
import { type HullFitOptions, type HullFitTrack, tryFit } from "./hullFit.ts";

/**
 * At this scale the 8 mm border tolerance is 10 dip, which outweighs 0.4 percent of either canvas
 * side.
 */
const options: HullFitOptions = { content: { x: 0, y: 0, w: 1920, h: 1080 }, mmPerDip: 0.8 };

function eraser(width: number, height: number, angleDegrees = 0, centerX = 900, centerY = 500): RotatedBox {
  return { centerX, centerY, width, height, angleDegrees };
}

/** An outline as a board reports it: points along the edge of the felt, each a little off. */
function outline(box: RotatedBox, jitter = 0, noise = seededNumbers(1).noise): Point[] {
  const corners = boxCorners(box);
  return corners.flatMap((from, index) => {
    const to = corners[(index + 1) % 4]!;
    return [0, 0.25, 0.5, 0.75].map((share) => ({
      x: from.x + (to.x - from.x) * share + noise() * jitter,
      y: from.y + (to.y - from.y) * share + noise() * jitter,
    }));
  });
}

/**
 * The default track is created anew for each call, so a call without one is a new contact; passing
 * a track continues it.
 */
function fitAll(outlines: Point[][], track: HullFitTrack = {}): RotatedBox[] {
  return outlines.map((each) => tryFit(each, track, options)!);
}

const repeat = (count: number, box: RotatedBox) => Array.from({ length: count }, () => outline(box));

describe("the fitted rectangle", () => {
  it("is four fifths of the outline, around the touch point", () => {
    const fit = tryFit(outline(eraser(200, 100, 30)), {}, { ...options, anchor: { x: 905, y: 495 } })!;
    expect(fit.width).toBeCloseTo(160);
    expect(fit.height).toBeCloseTo(80);
    expect(fit.angleDegrees).toBeCloseTo(30);
    expect([fit.centerX, fit.centerY]).toEqual([905, 495]);
  });

  // The first two collapse to a hull of two points. The hair keeps four, since 0.6 is beyond the
  // merging distance of 0.5, but its short side is under the minimum of 1.
  it.each([
    [
      "two points",
      [
        { x: 0, y: 0 },
        { x: 9, y: 9 },
      ],
    ],
    [
      "points on a line",
      [
        { x: 0, y: 0 },
        { x: 50, y: 50 },
        { x: 90, y: 90 },
      ],
    ],
    [
      "a hair",
      [
        { x: 0, y: 0 },
        { x: 90, y: 0 },
        { x: 90, y: 0.6 },
        { x: 0, y: 0.6 },
      ],
    ],
  ])("is none for %s, which leaves no trace", (_name, vertices) => {
    const track: HullFitTrack = {};
    expect(tryFit(vertices, track, options)).toBeUndefined();
    expect(track).toEqual({});
  });

  it("stays steady while a tilted eraser jitters and moves fast", () => {
    // One generator serves all 60 outlines; the default argument would create another for each.
    const noise = seededNumbers(1).noise;
    const outlines = Array.from({ length: 60 }, (_, index) =>
      outline(eraser(220, 90, 35, 300 + index * 20, 500 + index * 5), 4, noise),
    );
    const fits = fitAll(outlines).slice(12);
    const spread = (values: number[]) => Math.max(...values) - Math.min(...values);
    expect(spread(fits.map(({ angleDegrees }) => angleDegrees))).toBeLessThan(1.5);
    expect(spread(fits.map(({ width }) => width))).toBeLessThan(4);
    expect(spread(fits.map(({ height }) => height))).toBeLessThan(10);
    // A side's direction is the same after half a turn, so the angle is folded into one half turn
    // before comparing.
    expect(Math.abs(((fits[0]!.angleDegrees + 180) % 180) - 35)).toBeLessThan(2);
    expect(fits[0]!.width / (220 * 0.8)).toBeCloseTo(1, 1);
  });

  it("turns with the eraser, smoothly", () => {
    // Six matching outlines lock the size, so the turn begins on a locked one, at index 7.
    const still = repeat(7, eraser(200, 100));
    const turned = repeat(12, eraser(200, 100, 30));
    const angles = fitAll([...still, ...turned]).map(({ angleDegrees }) => angleDegrees);
    [3.75, 9.375, 15, 19.6875].forEach((angle, index) => {
      expect(angles[7 + index]).toBeCloseTo(angle);
    });
    expect(angles.at(-1)).toBeGreaterThan(29);
  });

  // The ratio 100 / 90 is about 1.11, below the 1.22 that makes an angle count, so the first
  // outline's 10 degrees stay.
  it("ignores the angle of an outline that is nearly square", () => {
    const angles = fitAll([outline(eraser(100, 90, 10)), ...repeat(9, eraser(100, 90, 40))]);
    for (const { angleDegrees } of angles) expect(angleDegrees).toBeCloseTo(10);
  });

  it("takes a new size only after a second outline of it", () => {
    const track: HullFitTrack = {};
    fitAll(repeat(6, eraser(200, 100)), track);
    const widths = (box: RotatedBox, count: number) =>
      fitAll(repeat(count, box), track).map(({ width }) => Math.round(width));
    expect(widths(eraser(150, 70), 1)).toEqual([160]);
    // The old size returning drops the pending shrink, so the next 150 by 70 outline has to be
    // confirmed afresh.
    expect(widths(eraser(200, 100), 1)).toEqual([160]);
    expect(widths(eraser(150, 70), 3)).toEqual([160, 120, 120]);
    // A speck at the moment of lifting is no eraser.
    expect(widths(eraser(40, 20), 3)).toEqual([120, 120, 120]);
    // After the shrink the size is still being followed, so a solid, clearly oblong outline is
    // taken at once: 240 * 0.8 = 192.
    expect(widths(eraser(240, 120), 1)).toEqual([192]);
  });

  // On the left the full side lies at 55 - 50 = 5, within the tolerance of 10, and is drawn out to
  // 0; the opposite side keeps its scaled reach, 55 + 40 = 95.
  it.each([
    ["left", eraser(100, 50, 0, 55, 300), { left: 0, right: 95 }],
    ["right", eraser(100, 50, 180, 1868, 300), { left: 1828, right: 1920 }],
  ])("ends on the board's %s edge where the outline is cut off", (_side, box, { left, right }) => {
    const { centerX, width } = tryFit(outline(box), {}, options)!;
    expect(centerX - width / 2).toBeCloseTo(left);
    expect(centerX + width / 2).toBeCloseTo(right);
  });
});
