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

/** The distance to the nearest site in each cell's column, h where it has none. Row by row, as memory lies. */
function columnDistances(mask: Uint8Array, site: number, w: number, h: number): Int32Array {
  const grid = new Int32Array(w * h);
  for (let cell = 0; cell < grid.length; cell++) {
    if (mask[cell] !== site) grid[cell] = cell < w ? h : Math.min(h, grid[cell - w]! + 1);
  }
  for (let cell = grid.length - w - 1; cell >= 0; cell--) {
    const fromBelow = grid[cell + w]! + 1;
    if (fromBelow < grid[cell]!) grid[cell] = fromBelow;
  }
  return grid;
}

/**
 * The exact squared distance of every cell to the nearest one that holds `site`, up to h². Along a row it is the
 * lower envelope of one parabola for each column (Felzenszwalb and Huttenlocher).
 */
export function distanceSquared(mask: Uint8Array, site: 0 | 1, w: number, h: number): Int32Array {
  const grid = columnDistances(mask, site, w, h);
  /** The parabolas of the envelope: their columns, their heights at column 0, and where each takes over. */
  const columns = new Int32Array(w);
  const heights = new Float64Array(w);
  const starts = new Float64Array(w + 1);
  for (let row = 0; row < grid.length; row += w) {
    let last = -1;
    for (let q = 0; q < w; q++) {
      const down = grid[row + q]!;
      const height = down * down + q * q;
      let crossing = -Infinity;
      for (; last >= 0; last--) {
        crossing = (height - heights[last]!) / (2 * (q - columns[last]!));
        if (crossing > starts[last]!) break;
      }
      last++;
      columns[last] = q;
      heights[last] = height;
      starts[last] = crossing;
    }
    starts[last + 1] = Infinity;
    for (let q = 0, piece = 0; q < w; q++) {
      while (starts[piece + 1]! < q) piece++;
      grid[row + q] = heights[piece]! + q * (q - 2 * columns[piece]!);
    }
  }
  return grid;
}

/** What a disc of this radius covers while it stays inside the mask; all clear when it fits nowhere. */
export function openThinParts(mask: Uint8Array, w: number, h: number, radius: number): Uint8Array {
  const reach = radius * radius;
  const kept = new Uint8Array(mask.length);
  const toOutside = distanceSquared(mask, 0, w, h);
  for (let cell = 0; cell < kept.length; cell++) if (toOutside[cell]! >= reach) kept[cell] = 1;
  if (!kept.includes(1)) return kept;
  const toEroded = distanceSquared(kept, 1, w, h);
  for (let cell = 0; cell < kept.length; cell++) if (toEroded[cell]! <= reach) kept[cell] = mask[cell]!;
  return kept;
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
