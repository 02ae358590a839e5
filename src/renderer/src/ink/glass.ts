import { clamp } from "../../../shared/clamp.ts";
import { mixTowardWhite } from "../document/color.ts";
import type { Point, Stroke } from "../document/document.ts";
import { pointBounds } from "../document/rotatedBox.ts";
import { distance } from "../document/vector.ts";
import type { Surface } from "../document/zoom.ts";
import { grow } from "./inkBox.ts";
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
/** Length of one noise cell along the stroke, in nib widths. */
const cellNibs = 18;
/** A groove narrower than this on the device, in px, would break up into light dots. */
const softBelow = 2.5;
/** Such a groove is painted aside with so many px for a dip, and scaled down. */
const fineness = 3;
/** Around it there, in dip. */
const scratchMargin = 2;
const scratchSide = 8192;
const scratchPixels = 4_000_000;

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

/** Stretches of one shade. Each reaches to where the next begins, and all of one shade are filled together. */
function grooveRuns(shadeAt: readonly number[]): Map<number, [first: number, last: number][]> {
  const runs = new Map<number, [number, number][]>();
  let first = 0;
  for (let index = 1; index <= shadeAt.length; index++) {
    const shade = shadeAt[first]!;
    if (shadeAt[index] === shade) continue;
    const last = Math.min(index, shadeAt.length - 1);
    const same = runs.get(shade);
    if (same) same.push([first, last]);
    else runs.set(shade, [[first, last]]);
    first = index;
  }
  return runs;
}

function fillGroove(surface: Surface, nibs: readonly Nib[], shadeAt: readonly number[], color: string): void {
  for (const [shade, runs] of grooveRuns(shadeAt)) {
    surface.fillStyle = mixTowardWhite(color, (grooveWhite * shade) / (shades - 1));
    surface.beginPath();
    for (const [start, end] of runs) traceOutline(surface, nibs, start, end);
    surface.fill();
  }
}

let scratch: OffscreenCanvasRenderingContext2D | null = null;

/** Paints the groove enlarged and scales it onto the surface; false for one that is too large for that. */
function fillSoftly(
  surface: Surface,
  nibs: readonly Nib[],
  radius: number,
  fill: (aside: Surface) => void,
): boolean {
  const way = pointBounds(nibs);
  if (!way) return false;
  const { x, y, w, h } = grow(way, Math.max(radius, 0.5) + scratchMargin);
  const [width, height] = [Math.ceil(w * fineness), Math.ceil(h * fineness)];
  if (!(Math.max(width, height) <= scratchSide && width * height <= scratchPixels)) return false;
  scratch ??= new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true });
  if (!scratch) return false;
  // No larger than needed: the surface keeps a copy of the whole bitmap until it has been painted.
  Object.assign(scratch.canvas, { width, height });
  scratch.setTransform(fineness, 0, 0, fineness, -x * fineness, -y * fineness);
  fill(scratch);
  surface.save();
  surface.imageSmoothingQuality = "high";
  surface.drawImage(scratch.canvas, x, y, width / fineness, height / fineness);
  surface.restore();
  return true;
}

/** Paints the groove over a stroke that is on the surface already. */
export function drawGlassGroove(surface: Surface, stroke: Stroke, color: string, widthAt: InkWidth): void {
  const first = stroke.points[0];
  if (!first) return;
  stroke.grooveSlice ??= sliceAt(first);
  const nib = Math.max(1, stroke.baseWidth || stroke.size);
  const nibs = nibsAlong(stroke, (inked, point) => widthAt(inked, point) * grooveShare);
  const shadeAt = grooveShades(nibs, nib * cellNibs, stroke.grooveSlice);
  const fill = (target: Surface) => fillGroove(target, nibs, shadeAt, color);
  const radius = nibs.reduce((widest, each) => Math.max(widest, each.radius), 0);
  const { a, b, c, d } = surface.getTransform();
  const narrow = 2 * radius * Math.max(Math.hypot(a, b), Math.hypot(c, d)) < softBelow;
  if (!narrow || !fillSoftly(surface, nibs, radius, fill)) fill(surface);
}
