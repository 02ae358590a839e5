/*
 * Packs synthetic pictures with createJpeg, reads them back with the independent decoder jpeg-js
 * and bounds the error per channel value. The sizes cover a single pixel, sides that are no
 * multiple of 8, and a picture that takes several bands of rows.
 */
import jpeg from "jpeg-js";
import { expect, it } from "vitest";
import { seededNumbers } from "../../../../test/support/seeded.ts";
import { createJpeg } from "./jpeg.ts";

it.each([
  [1, 1],
  [17, 9],
  [200, 100],
])("packs %i x %i pixels so that others read them", async (width, height) => {
  const { noise } = seededNumbers(5);
  const data = new Uint8ClampedArray(4 * width * height);
  for (let at = 0; at < data.length; at++) {
    const x = (at >> 2) % width;
    // Soft light, hard edges, and noise that takes the longest codes.
    const values = [100 + x / 3, x % 7 === 0 ? 255 : 0, x > 100 ? 128 + 127 * noise() : 40, 255];
    data[at] = values[at % 4]!;
  }
  const packing = createJpeg(width, height);
  // The last band may be shorter because subarray clamps its end: at a height of 100 the seventh
  // holds 4 rows.
  for (let top = 0; top < height; top += 16) {
    packing.add(data.subarray(4 * width * top, 4 * width * (top + 16)), () => true);
  }
  const file = await packing.finish().arrayBuffer();
  const read = jpeg.decode(file, { useTArray: true });
  expect([read.width, read.height]).toEqual([width, height]);
  const errors = read.data.map((value, at) => Math.abs(value - data[at]!));
  expect(Math.max(...errors)).toBeLessThan(45);
  expect(errors.reduce((sum, error) => sum + error, 0) / errors.length).toBeLessThan(5);
});
