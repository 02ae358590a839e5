// Where the ink of a page lies, in dip; and which of it a chat model means by the rough box of a figure.

import { clamp } from "../../../../shared/clamp.ts";
import type { Stroke } from "../../document/document.ts";
import type { Bounds } from "../../document/rotatedBox.ts";
import { at, distance } from "../../document/vector.ts";
import { around, grow, overlap } from "../../ink/inkBox.ts";
import { inkWidth } from "../../ink/width.ts";

const pageInflate = 48;
/** Signatures whose tops are no further apart stand in one row. */
const sameRow = 24;
const sketchMargin = 12;
const cropMarginPx = 8;
const leastCropPx = 4;

/** Its size in pixels. */
type Picture = Pick<ImageBitmap, "width" | "height">;

const area = ({ w, h }: Bounds) => w * h;

function tightBounds(strokes: readonly Stroke[]): Bounds | undefined {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const stroke of strokes) {
    for (const point of stroke.points) {
      const half = inkWidth(stroke, point) / 2;
      left = Math.min(left, point.x - half);
      top = Math.min(top, point.y - half);
      right = Math.max(right, point.x + half);
      bottom = Math.max(bottom, point.y + half);
    }
  }
  if (left > right) return undefined;
  return { x: left, y: top, w: Math.max(1, right - left), h: Math.max(1, bottom - top) };
}

/** What a picture of these strokes shows. */
export function pageBounds(strokes: readonly Stroke[]): Bounds {
  const tight = tightBounds(strokes);
  return tight ? grow(tight, pageInflate) : { x: 0, y: 0, w: 400, h: 200 };
}

/** The strokes of each signer, in reading order. */
export function signatureGroups(strokes: readonly Stroke[]): Stroke[][] {
  const signers = new Set(strokes.flatMap(({ signClientId }) => signClientId || []));
  return [...signers]
    .flatMap((signer) => {
      const group = strokes.filter(({ signClientId }) => signClientId === signer);
      const box = tightBounds(group);
      return box ? { group, ...box } : [];
    })
    .sort((one, other) => (Math.abs(one.y - other.y) > sameRow ? one.y - other.y : one.x - other.x))
    .map(({ group }) => group);
}

function median(values: number[]): number | undefined {
  const sorted = values.toSorted((one, other) => one - other);
  const middle = (sorted.length - 1) / 2;
  return middle < 0 ? undefined : (sorted[Math.floor(middle)]! + sorted[Math.ceil(middle)]!) / 2;
}

/** The boxes around strokes that lie together, measured by the height of the page's handwriting. */
export function groupStrokes(strokes: readonly Stroke[]): Bounds[] {
  const left = new Set(strokes.flatMap((stroke) => tightBounds([stroke]) ?? []));
  const reach = 1.75 * Math.max(8, median([...left].map(({ h }) => h)) ?? 24);
  const clusters: Bounds[] = [];
  for (const first of left) {
    left.delete(first);
    const members = [first];
    for (const member of members) {
      const near = grow(member, reach);
      for (const box of left) if (overlap(near, box) && left.delete(box)) members.push(box);
    }
    clusters.push(around(members));
  }
  return clusters.filter(({ w, h }) => w >= 6 || h >= 6);
}

/** Where a hint lies, which is in fractions of the page; some models count the picture's pixels. */
function onPage({ x, y, w, h }: Bounds, page: Bounds, picture: Picture): Bounds {
  const { width, height } = Math.max(x, y, w, h) > 1.5 ? picture : { width: 1, height: 1 };
  const [across, down] = [page.w / width, page.h / height];
  return {
    x: page.x + x * across,
    y: page.y + y * down,
    w: Math.max(0, w) * across,
    h: Math.max(0, h) * down,
  };
}

function coveredShare(box: Bounds, by: Bounds): number {
  const w = Math.min(box.x + box.w, by.x + by.w) - Math.max(box.x, by.x);
  const h = Math.min(box.y + box.h, by.y + by.h) - Math.max(box.y, by.y);
  return w > 0 && h > 0 ? (w * h) / area(box) : 0;
}

/** Near the hint's corner and small rather than large; never most of the page. */
function nearest(groups: Bounds[], page: Bounds, hint: Bounds): Bounds | undefined {
  let best: { box: Bounds; score: number } | undefined;
  for (const box of groups) {
    if (area(box) > 0.45 * area(page)) continue;
    const { x, y, w, h } = box;
    const inside = hint.x >= x && hint.x <= x + w && hint.y >= y && hint.y <= y + h;
    const score = distance(at(x + w / 2, y + h / 2), hint) * (inside ? 0.25 : 1) + 0.15 * Math.sqrt(w * h);
    if (!best || score < best.score) best = { box, score };
  }
  return best?.box;
}

function toNorm(box: Bounds, page: Bounds): Bounds {
  const across = (x: number) => clamp((x - page.x) / page.w, 0, 1);
  const down = (y: number) => clamp((y - page.y) / page.h, 0, 1);
  const [x, y] = [across(box.x), down(box.y)];
  return { x, y, w: across(box.x + box.w) - x, h: down(box.y + box.h) - y };
}

/** The ink of which at least a quarter lies in one of the boxes, by the box that has most of it. */
function inkIn(boxes: Bounds[], ink: Bounds[]): Bounds[][] {
  const parts = boxes.map((): Bounds[] => []);
  for (const one of ink) {
    const shares = boxes.map((box) => coveredShare(one, box));
    const most = Math.max(...shares);
    if (most > 0.25) parts[shares.indexOf(most)]!.push(one);
  }
  return parts;
}

/** How closely boxes end where their strokes do: 1 for each that fits. A group may reach into the text around a drawing. */
function closeness(boxes: Bounds[], strokes: Bounds[]): number {
  let sum = 0;
  for (const [figure, parts] of inkIn(boxes, strokes).entries()) {
    const [box, found] = [boxes[figure]!, around(parts)];
    sum += coveredShare(found, box) * coveredShare(box, found);
  }
  return sum;
}

/**
 * Snaps the boxes of a reply's figures to the ink, and answers fractions of the page. A drawing may have several
 * parts, and one of them may touch the text beside it. A box that finds no ink stays.
 */
export function tighten(
  strokes: readonly Stroke[],
  page: Bounds,
  hints: readonly Bounds[],
  picture: Picture,
): Bounds[] {
  const groups = groupStrokes(strokes);
  const single = strokes.flatMap((stroke) => tightBounds([stroke]) ?? []);
  const sized = hints.map((hint) => onPage(hint, page, picture));
  // Models often give the far edges in the place of width and height, and then do so for all figures.
  const edged = hints.map(({ x, y, w, h }) => onPage({ x, y, w: w - x, h: h - y }, page, picture));
  const boxes = closeness(edged, single) > closeness(sized, single) ? edged : sized;
  const used: Bounds[] = [];
  return inkIn(boxes, [...groups, ...single]).map((parts, figure) => {
    const free = groups.filter((group) => !used.some((other) => coveredShare(group, other) > 0.5));
    const found = parts.length > 0 ? around(parts) : nearest(free, page, boxes[figure]!);
    if (!found) return toNorm(boxes[figure]!, page);
    const box = grow(found, sketchMargin);
    used.push(box);
    return toNorm(box, page);
  });
}

/** The pixels to cut from a picture for a box of fractions. */
export function cropPixels(box: Bounds, { width, height }: Picture): Bounds | undefined {
  function span(start: number, length: number, side: number): [number, number] {
    const from = Math.max(0, Math.floor(start * side) - cropMarginPx);
    return [from, Math.min(side - from, Math.ceil(length * side) + 2 * cropMarginPx)];
  }
  const [[x, w], [y, h]] = [span(box.x, box.w, width), span(box.y, box.h, height)];
  return Math.min(w, h) < leastCropPx ? undefined : { x, y, w, h };
}
