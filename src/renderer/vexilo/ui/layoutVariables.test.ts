import { expect, test } from "vitest";
import { scaleOf } from "./designGrid.ts";
import { layoutVariables } from "./layoutVariables.ts";

test.each([
  ["font-h", 18, 27],
  ["dot-h", 14, 21],
  ["col-panel-w", 118, 222],
  ["col-radio-top", 16, 23],
  ["col-check-top", 96, 142],
  ["col-div-y1", 80, 118],
  ["col-div-y2", 287, 428],
  ["overlay-btn-h", 40, 45],
  ["overlay-btn-w", 120, 131],
  ["su-act1-y", 313, 469],
  ["su-c2", 395, 741],
  ["fw-line-5", 315, 471],
])("--%s is %i px at the design's size and %i px at 1920 by 1040", (name, design, large) => {
  const at = (width: number, height: number) => layoutVariables(scaleOf(width, height))[`--${name}`];
  expect([at(1024, 696), at(1920, 1040)]).toEqual([design, large]);
});
