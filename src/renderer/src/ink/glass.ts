import { clamp } from "../../../shared/clamp.ts";
import { mixTowardWhite } from "../document/color.ts";
import type { Point, Stroke } from "../document/document.ts";
import { type Bounds, pointBounds } from "../document/rotatedBox.ts";
import { direction, distance, dot, minus } from "../document/vector.ts";
import type { Surface } from "../document/zoom.ts";
import { grow, inkMargin, overlap } from "./inkBox.ts";
import { type Nib, nibsAlong, traceOutline } from "./outline.ts";
import type { InkWidth } from "./width.ts";

/**
 * The look of finished meeting ink: along the middle of each stroke runs a narrow groove, mixed toward white by
 * a share that drifts with the stroke's length as light does on a glass rod.
 */

/** How far the meeting pen's colour is mixed toward white while it writes. */
const previewWhite = 0.16;
/** The groove's part of the stroke's width. */
const grooveShare = 0.22;
/** The most white in the groove. */
const grooveWhite = 0.8;
const shades = 40;
/** In points. The browser looks through all colours of a gradient for each pixel. */
const longestStretch = 32;
/** Length of one noise cell along the stroke, in nib widths. */
const cellNibs = 18;

export function previewColor(color: string): string {
  return mixTowardWhite(color, previewWhite);
}

/** Ken Perlin's permutation, twice in a row so that a sum of two entries stays inside. */
const permutation = (() => {
  const once = [
    151, 160, 137, 91, 90, 15, 131, 13, 201, 95, 96, 53, 194, 233, 7, 225, 140, 36, 103, 30, 69, 142, 8, 99,
    37, 240, 21, 10, 23, 190, 6, 148, 247, 120, 234, 75, 0, 26, 197, 62, 94, 252, 219, 203, 117, 35, 11, 32,
    57, 177, 33, 88, 237, 149, 56, 87, 174, 20, 125, 136, 171, 168, 68, 175, 74, 165, 71, 134, 139, 48, 27,
    166, 77, 146, 158, 231, 83, 111, 229, 122, 60, 211, 133, 230, 220, 105, 92, 41, 55, 46, 245, 40, 244, 102,
    143, 54, 65, 25, 63, 161, 1, 216, 80, 73, 209, 76, 132, 187, 208, 89, 18, 169, 200, 196, 135, 130, 116,
    188, 159, 86, 164, 100, 109, 198, 173, 186, 3, 64, 52, 217, 226, 250, 124, 123, 5, 202, 38, 147, 118, 126,
    255, 82, 85, 212, 207, 206, 59, 227, 47, 16, 58, 17, 182, 189, 28, 42, 223, 183, 170, 213, 119, 248, 152,
    2, 44, 154, 163, 70, 221, 153, 101, 155, 167, 43, 172, 9, 129, 22, 39, 253, 19, 98, 108, 110, 79, 113,
    224, 232, 178, 185, 112, 104, 218, 246, 97, 228, 251, 34, 242, 193, 238, 210, 144, 12, 191, 179, 162, 241,
    81, 51, 145, 235, 249, 14, 239, 107, 49, 192, 214, 31, 181, 199, 106, 157, 184, 84, 204, 176, 115, 121,
    50, 45, 127, 4, 150, 254, 138, 236, 205, 93, 222, 114, 67, 29, 24, 72, 243, 141, 128, 195, 78, 66, 215,
    61, 156, 180,
  ];
  return new Uint8Array([...once, ...once]);
})();

const fade = (t: number) => t ** 3 * (t * (6 * t - 15) + 10);
const blend = (a: number, b: number, t: number) => a + t * (b - a);

function slope(hash: number, x: number, y: number): number {
  const [p, q] = (hash & 4) === 0 ? [x, y] : [y, x];
  return ((hash & 1) === 0 ? p : -p) + ((hash & 2) === 0 ? q : -q);
}

/** Gradient noise: 0 at whole numbers and smooth between them. */
function noise(x: number, y: number): number {
  const column = Math.floor(x) & 255;
  const row = Math.floor(y) & 255;
  const dx = x - Math.floor(x);
  const dy = y - Math.floor(y);
  const hash = (right: number, down: number) => permutation[permutation[column + right]! + row + down]!;
  const u = fade(dx);
  return blend(
    blend(slope(hash(0, 0), dx, dy), slope(hash(1, 0), dx - 1, dy), u),
    blend(slope(hash(0, 1), dx, dy - 1), slope(hash(1, 1), dx - 1, dy - 1), u),
    fade(dy),
  );
}

/** The slice of the noise that a stroke starting at the point gets, 0 to 256. */
export function sliceAt({ x, y }: Point): number {
  const spread = Math.sin(12.9898 * x + 78.233 * y) * 43758.5453;
  return (spread - Math.floor(spread)) * 256;
}

/** The share of white after a length counted in noise cells. */
function whiteAt(cells: number, slice: number): number {
  const light = 0.65 * noise(cells, slice) + 0.35 * noise(2 * cells + 17, slice + 8);
  return grooveWhite * (0.5 + 0.5 * clamp(1.9 * light, -1, 1));
}

/** The groove's shade at each point, 0 for the pure colour to the last for the most white. */
export function grooveShades(points: readonly Point[], cellLength: number, slice: number): number[] {
  let length = 0;
  const whites = points.map((point, index) => {
    const previous = points[index - 1] ?? point;
    length += distance(point, previous);
    return whiteAt(length / cellLength, slice);
  });
  return whites.map((white, index) => {
    const before = whites[index - 1];
    const after = whites[index + 1];
    const even = before === undefined || after === undefined ? white : (before + 2 * white + after) / 4;
    return Math.round((even / grooveWhite) * (shades - 1));
  });
}

/**
 * Stretches of the way that run in about one direction. Each begins where the last one ended, and there soft edges lie
 * over each other, so there are as few as the browser paints quickly.
 */
function stretchesOf(nibs: readonly Nib[]): [first: number, last: number][] {
  const stretches: [number, number][] = [];
  let first = 0;
  for (let next = 2; next < nibs.length; next++) {
    const begun = direction(nibs[first]!, nibs[first + 1]!);
    const leg = direction(nibs[next - 1]!, nibs[next]!);
    if (next - first <= longestStretch && dot(begun, leg) > 0.5) continue;
    stretches.push([first, next - 1]);
    first = next - 1;
  }
  stretches.push([first, nibs.length - 1]);
  return stretches;
}

/** Paints the groove over a stroke that is on the surface already; with `places`, as far as it shows in one of them. */
export function drawGlassGroove(
  surface: Surface,
  stroke: Stroke,
  color: string,
  widthAt: InkWidth,
  places?: readonly Bounds[],
): void {
  const first = stroke.points[0];
  if (!first) return;
  stroke.grooveSlice ??= sliceAt(first);
  const nib = Math.max(1, stroke.baseWidth || stroke.size);
  const nibs = nibsAlong(stroke, (inked, point) => widthAt(inked, point) * grooveShare);
  const shadeAt = grooveShades(nibs, nib * cellNibs, stroke.grooveSlice);
  const colors: string[] = [];
  function colorAt(index: number): string {
    const shade = shadeAt[index]!;
    colors[shade] ??= mixTowardWhite(color, (grooveWhite * shade) / (shades - 1));
    return colors[shade];
  }
  for (const [start, end] of stretchesOf(nibs)) {
    if (places) {
      const box = grow(pointBounds(nibs.slice(start, end + 1))!, nib + inkMargin);
      if (!places.some((place) => overlap(place, box))) continue;
    }
    const [from, to] = [nibs[start]!, nibs[end]!];
    const way = minus(to, from);
    const light = surface.createLinearGradient(from.x, from.y, to.x, to.y);
    for (let index = start; index <= end; index++) {
      const share = dot(minus(nibs[index]!, from), way) / (dot(way, way) || 1);
      light.addColorStop(clamp(share, 0, 1), colorAt(index));
    }
    surface.fillStyle = start < end ? light : colorAt(start);
    surface.beginPath();
    traceOutline(surface, nibs, start, end);
    surface.fill();
  }
}
