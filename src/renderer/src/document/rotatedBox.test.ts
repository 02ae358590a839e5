import { expect, it } from "vitest";
import type { PlacedItem } from "./document.ts";
import { boxBounds, boxContains, boxCorners, topItemAt } from "./rotatedBox.ts";

const upright = { centerX: 200, centerY: 100, width: 100, height: 40, angleDegrees: 0 };
const turned = { ...upright, angleDegrees: 90 };
const invisible = { ...upright, width: 0.4 };

it("turns clockwise about the centre", () => {
  const corners = boxCorners(turned).map(({ x, y }) => [Math.round(x), Math.round(y)]);
  expect(corners).toEqual([
    [220, 50],
    [220, 150],
    [180, 150],
    [180, 50],
  ]);
});

it("contains its edges, and nothing when it is too thin to see", () => {
  expect(boxContains(turned, { x: 200, y: 150 })).toBe(true);
  expect(boxContains(turned, { x: 240, y: 100 })).toBe(false);
  expect(boxContains(invisible, { x: 200, y: 100 })).toBe(false);
});

it("bounds the visible boxes only", () => {
  expect(boxBounds([upright, { ...invisible, centerX: 900 }])).toEqual({ x: 150, y: 80, w: 100, h: 40 });
  expect(boxBounds([invisible])).toBeUndefined();
});

it("prefers items above the ink, then higher ones, then later ones", () => {
  const item = (id: string, zIndex: number, aboveInk: boolean): PlacedItem => ({
    ...upright,
    id,
    zIndex,
    aboveInk,
  });
  const below = item("below", 50, false);
  const above = item("above", 1, true);
  const later = item("later", 1, true);
  const center = { x: 200, y: 100 };
  expect(topItemAt([above, below], center)?.id).toBe("above");
  expect(topItemAt([above, later, below], center)?.id).toBe("later");
  expect(topItemAt([above], { x: 0, y: 0 })).toBeUndefined();
});
