import { expect, test } from "vitest";
import { at } from "../../document/vector.ts";
import { coverageAlpha, maskScale, openingRadius, openThinParts, withinReach } from "./opening.ts";

const grid = (w: number, h: number, set: (x: number, y: number) => boolean) =>
  Uint8Array.from({ length: w * h }, (_, cell) => Number(set(cell % w, Math.floor(cell / w))));

test.each([3, 17, 101, 499])("distances are exact with one site in %i cells", (rarity) => {
  const [w, h] = [37, 19];
  const mask = grid(w, h, (x, y) => (x * x * 31 + y * y * y * 7 + x * y) % rarity === 1);
  const sites = [...mask.keys()].filter((cell) => mask[cell]);
  const squared = (a: number, b: number) =>
    ((a % w) - (b % w)) ** 2 + (Math.floor(a / w) - Math.floor(b / w)) ** 2;
  const nearest = [...mask.keys()].map((cell) => Math.min(...sites.map((site) => squared(cell, site))));
  for (const limit of [0, 4, 24.9, 25, 160])
    expect([...withinReach(mask, 1, w, limit)]).toEqual(nearest.map((away) => Number(away <= limit)));
});

test("an opening takes off a thin tail and the corners, and never adds a cell", () => {
  const mask = grid(60, 30, (x, y) => (x >= 5 && x < 25 && y >= 5 && y < 25) || (y === 15 && x >= 5));
  const opened = openThinParts(mask, 60, 4);
  const isKept = (x: number, y: number) => opened[y * 60 + x];
  expect([isKept(15, 15), isKept(5, 15), isKept(5, 5), isKept(30, 15)]).toEqual([1, 1, 0, 0]);
  expect(opened.every((cell, index) => cell <= mask[index]!)).toBe(true);
  expect(openThinParts(mask, 60, 12)).not.toContain(1);
});

test("the radius follows the gap of a loop, up to a fifth of its size", () => {
  const loop = (gap: number) => [at(0, 0), at(500, 0), at(500, 250), at(0, 250), at(0, gap)];
  expect([0, 30, 100].map((gap) => Math.round(openingRadius(loop(gap))))).toEqual([2, 15, 40]);
});

test("edges are smoothed as finely as the capture's size allows", () => {
  expect([maskScale(400, 300), maskScale(800, 600), maskScale(4000, 2000)]).toEqual([4, 2, 1]);
  const covered = (scale: number) => grid(3 * scale, scale, (x) => x < 1.5 * scale);
  expect([...coverageAlpha(covered(4), 3, 1, 4)]).toEqual([255, 128, 0]);
  expect([...coverageAlpha(covered(1), 3, 1, 1)]).toEqual([255, 255, 0]);
});
