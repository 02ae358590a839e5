/*
 * Checks how far the sheet can be pulled and where its buttons then lie in the window.
 */
import { expect, test } from "vitest";
import { barPlace, clampOffset } from "./sheet.ts";

const sheet = { w: 1920, h: 1080 };

// With 96 px kept in view, a pull of 5000 stops at 1920 - 96 = 1824.
test.each([
  { pulled: [0, 0], offset: [0, 0], barInWindow: [1856, 492] },
  { pulled: [5000, 0], offset: [1824, 0], barInWindow: [1856, 492] },
  { pulled: [-600, 400], offset: [-600, 400], barInWindow: [1256, 692] },
  { pulled: [-5000, -5000], offset: [-1824, -984], barInWindow: [32, -8] },
])("pulled by $pulled, a piece of the sheet stays in view with the buttons on it", (row) => {
  const offset = clampOffset({ x: row.pulled[0]!, y: row.pulled[1]! }, sheet);
  const bar = barPlace(offset, sheet, { w: 52, h: 96 });
  expect([offset.x, offset.y]).toEqual(row.offset);
  // The bar's place is relative to the sheet, so the offset is added.
  expect([offset.x + bar.x, offset.y + bar.y]).toEqual(row.barInWindow);
});
