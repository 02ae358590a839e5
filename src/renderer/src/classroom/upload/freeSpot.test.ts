import { expect, test } from "vitest";
import type { Point } from "../../document/document.ts";
import { createSpotFinder } from "./freeSpot.ts";

test("items go to the middle, then outwards, and stay apart and in view when the board is full", () => {
  const area = { x: 1000, y: 500, width: 1000, height: 600 };
  const freeSpot = createSpotFinder();
  const taken: Point[] = [];
  while (taken.length < 24) taken.push(freeSpot(area, taken, { width: 200, height: 50 }));

  expect(taken.slice(0, 2)).toEqual([
    { x: 1500, y: 800 },
    { x: 1500, y: 608 },
  ]);
  for (const [index, { x, y }] of taken.entries()) {
    expect(x >= 1100 && x <= 1900 && y >= 560 && y <= 1040).toBe(true);
    const nearest = Math.min(...taken.slice(0, index).map((other) => Math.hypot(other.x - x, other.y - y)));
    expect(nearest).toBeGreaterThanOrEqual(index < 12 ? 140 : 1);
  }
});
