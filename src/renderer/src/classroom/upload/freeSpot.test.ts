/*
 * Checks the spot finder by filling a board item by item, feeding each answer back in as taken:
 * once past the point where the board is full, and once with random short texts that must not
 * overlap.
 */
import { expect, test } from "vitest";
import { seededNumbers } from "../../../../../test/support/seeded.ts";
import type { Size } from "../../../../shared/size.ts";
import type { Point } from "../../document/document.ts";
import { createSpotFinder } from "./freeSpot.ts";

// The visible area is inset by a tenth on each side, hence centres within 1100 to 1900 and 560 to
// 1040. The second item takes the slot at 0.18 of the height, 500 + 108 = 608.
test("items go to the middle, then outwards, and stay apart and in view when the board is full", () => {
  const area = { x: 1000, y: 500, width: 1000, height: 600 };
  const freeSpot = createSpotFinder();
  const size = { width: 200, height: 50 };
  const taken: (Point & Size)[] = [];
  while (taken.length < 24) taken.push({ ...freeSpot(area, taken, size), ...size });

  expect(taken.slice(0, 2)).toMatchObject([
    { x: 1500, y: 800 },
    { x: 1500, y: 608 },
  ]);
  for (const [index, { x, y }] of taken.entries()) {
    expect(x >= 1100 && x <= 1900 && y >= 560 && y <= 1040).toBe(true);
    const nearest = Math.min(...taken.slice(0, index).map((other) => Math.hypot(other.x - x, other.y - y)));
    // The first dozen keep the full gap of 140; later ones need only differ from each other. The
    // first has no neighbours, so its minimum is Infinity and passes.
    expect(nearest).toBeGreaterThanOrEqual(index < 12 ? 140 : 1);
  }
});

test("a class's short texts never lie on each other, on a board of 1280 px either", () => {
  const { below } = seededNumbers(1);
  for (let lesson = 0; lesson < 200; lesson++) {
    const freeSpot = createSpotFinder();
    const texts: (Point & Size)[] = [];
    while (texts.length < 12) {
      const lines = 1 + below(3);
      const size = { width: lines > 1 ? 330 + below(30) : 60 + below(300), height: 9 + 30 * lines };
      const spot = freeSpot({ x: 0, y: 0, width: 1280, height: 720 }, texts, size, true);
      // Two boxes overlap when their centres are closer than half the summed sizes on both axes;
      // touching edges are allowed.
      const covered = texts.filter(
        ({ x, y, width, height }) =>
          Math.abs(x - spot.x) < (width + size.width) / 2 &&
          Math.abs(y - spot.y) < (height + size.height) / 2,
      );
      expect(covered).toEqual([]);
      texts.push({ ...spot, ...size });
    }
  }
});
