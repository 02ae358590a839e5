/*
 * Checks the band's measures and the slots laid into it against worked numbers, including crowded
 * and very small canvases.
 */
import { expect, test } from "vitest";
import { measureSignBand, signatureSlots } from "./band.ts";

// With the corner, 1920 leaves 1448 between margins of 236, and floor(1460 / 232) gives 6 columns.
// The 210 wide canvas keeps a full slot, past its right edge.
test.each([
  [1920, 1080, 0, true, { left: 236, right: 1684, columns: 6, bottomRowY: 980, ruleTop: 936 }],
  [1920, 1080, 7, true, { ruleTop: 852 }],
  [1920, 1080, 300, true, { ruleTop: 348 }],
  [1920, 1080, 7, false, { left: 28, right: 1892, columns: 8, ruleTop: 936 }],
  [1280, 720, 99, true, { left: 236, right: 1044, columns: 3, bottomRowY: 620, ruleTop: 8 }],
  [210, 720, 1, false, { left: 28, right: 248, columns: 1 }],
])("the band of %i x %i for %i signers, corner reserved: %s", (width, height, signers, corner, band) => {
  expect(measureSignBand(width, height, signers, corner)).toMatchObject(band);
});

test("slots fill centred rows from the rule down, eight at most", () => {
  const slots = (count: number, width = 1920) =>
    signatureSlots(count, measureSignBand(width, 1080, count, true), width, 1080).map(({ x, y }) => [x, y]);
  // The seventh stands alone in the lower row, centred at (1920 - 220) / 2 = 850.
  expect(slots(7)).toEqual([...[270, 502, 734, 966, 1198, 1430].map((x) => [x, 896]), [850, 980]]);
  expect(slots(50).slice(47)).toEqual(Array(3).fill([1430, 980]));
  expect(slots(2, 199)).toEqual(Array(2).fill([16, 886]));
});
