// Masks are grids of one byte a cell in row order: 1 is set, 0 is clear.

import type { Point } from "../../document/document.ts";
import { distance } from "../../document/vector.ts";

const maxCells = 2_500_000;
const leastRadius = 2;

/** How many cells lie along one side of a pixel. */
export function maskScale(w: number, h: number): number {
  return [4, 2].find((scale) => w * h * scale ** 2 <= maxCells) ?? 1;
}

/** The further a loop was left open, the wider the tails that are taken off it. */
export function openingRadius(points: readonly Point[]): number {
  const doubled = points.reduce((sum, { x, y }, index) => {
    const before = points.at(index - 1)!;
    return sum + before.x * y - x * before.y;
  }, 0);
  const equivalent = Math.sqrt(Math.abs(doubled) / 2 / Math.PI);
  return Math.max(leastRadius, Math.min(distance(points[0]!, points.at(-1)!) / 2, equivalent / 5));
}

/** The distance to the nearest site in each cell's column, up to `far`. Row by row, as memory lies. */
function columnDistances(mask: Uint8Array, site: number, w: number, far: number): Uint16Array {
  const grid = new Uint16Array(mask.length);
  for (let cell = 0; cell < grid.length; cell++) {
    if (mask[cell] !== site) grid[cell] = cell < w ? far : Math.min(far, grid[cell - w]! + 1);
  }
  for (let cell = grid.length - w - 1; cell >= 0; cell--) {
    const fromBelow = grid[cell + w]! + 1;
    if (fromBelow < grid[cell]!) grid[cell] = fromBelow;
  }
  return grid;
}

/**
 * The cells whose squared distance to the nearest one that holds `site` is at most `limit`. It is exact without
 * working the distances out: the disc round a column's nearest site covers a stretch of the row, and two sweeps join
 * these stretches.
 */
export function withinReach(mask: Uint8Array, site: 0 | 1, w: number, limit: number): Uint8Array {
  const far = Math.floor(Math.sqrt(limit)) + 1;
  const down = columnDistances(mask, site, w, far);
  /** By a site's distance from the row: how many cells its disc covers to each side, the middle one counted. */
  const covers = Int32Array.from({ length: far + 1 }, (_, rows) =>
    rows < far ? Math.floor(Math.sqrt(limit - rows * rows)) + 1 : 0,
  );
  const reached = new Uint8Array(mask.length);

  function sweep(from: number, step: number): void {
    let left = 0;
    for (let cell = from, end = from + step * w; cell !== end; cell += step) {
      left = Math.max(left - 1, covers[down[cell]!]!);
      if (left > 0) reached[cell] = 1;
    }
  }

  for (let row = 0; row < mask.length; row += w) {
    sweep(row, 1);
    sweep(row + w - 1, -1);
  }
  return reached;
}

/** What a disc of this radius covers while it stays inside the mask; all clear when it fits nowhere. */
export function openThinParts(mask: Uint8Array, w: number, radius: number): Uint8Array {
  const nearOutside = withinReach(mask, 0, w, Math.ceil(radius * radius) - 1);
  const opened = withinReach(nearOutside, 0, w, radius * radius);
  for (let cell = 0; cell < opened.length; cell++) opened[cell]! &= mask[cell]!;
  return opened;
}

/** For each of w by h pixels, how much of its cells is set, from 0 to 255. */
export function coverageAlpha(keep: Uint8Array, w: number, h: number, scale: number): Uint8Array {
  const alpha = new Uint8Array(w * h);
  const shift = Math.log2(scale) | 0;
  for (let y = 0, cell = 0; y < h * scale; y++) {
    const row = (y >> shift) * w;
    for (let x = 0; x < w * scale; x++) alpha[row + (x >> shift)]! += keep[cell++]!;
  }
  const half = (scale * scale) >> 1;
  for (let pixel = 0; pixel < alpha.length; pixel++)
    alpha[pixel] = (alpha[pixel]! * 255 + half) >> (2 * shift);
  return alpha;
}
