import type { BoardPage, Point, RotatedBox, Stroke } from "../../document/document.ts";
import { type Bounds, boxContains, boxCorners, isVisibleBox } from "../../document/rotatedBox.ts";
import { distance, sideOfLine } from "../../document/vector.ts";
import { distSq } from "../../ink/eraserGeometry.ts";
import { inkBox, overlap } from "../../ink/inkBox.ts";
import { paintedInkWidth } from "../../ink/width.ts";
import type { Selected } from "./selectionItems.ts";

/** A shorter path is a tap, in dip. */
const minLength = 20;
/** The least distance between two points that are kept, in dip. */
const sampleGap = 2;

interface Edge {
  readonly a: Point;
  readonly b: Point;
  readonly box: Bounds;
}

export interface Lasso {
  readonly points: readonly Point[];
  add(point: Point): void;
}

/** The last point always lies under the pointer; it stays once it is far enough from the one before. */
export function createLasso(start: Point): Lasso {
  const points = [start];
  let provisional = false;
  return {
    points,
    add(point) {
      if (provisional) points.pop();
      const kept = points.at(-1)!;
      provisional = distance(point, kept) < sampleGap;
      points.push(point);
    },
  };
}

/** What a lasso catches: texts if there are any, else pictures, else strokes with the shapes they belong to. */
export function lassoed(page: BoardPage, points: readonly Point[]): Selected {
  const length = points
    .slice(1)
    .reduce((sum, { x, y }, index) => sum + Math.hypot(x - points[index]!.x, y - points[index]!.y), 0);
  if (length < minLength) return { kind: "strokes", items: [] };
  const edges = ring(points);
  const caught = (box: RotatedBox) => catchesBox(edges, box);
  const texts = page.texts.filter(caught);
  if (texts.length > 0) return { kind: "texts", items: texts };
  const images = page.images.filter(caught);
  if (images.length > 0) return { kind: "images", items: images };
  const strokes = new Set(page.strokes.filter((stroke) => catchesStroke(edges, stroke)));
  const shapes = new Set([...strokes].map(({ shapeGroupId }) => shapeGroupId));
  shapes.delete(undefined);
  return {
    kind: "strokes",
    items: page.strokes.filter((stroke) => strokes.has(stroke) || shapes.has(stroke.shapeGroupId)),
  };
}

/** The edges of the polygon that closes from its last point to its first. */
function ring(points: readonly Point[]): Edge[] {
  return points.map((a, index) => {
    const b = points[(index + 1) % points.length]!;
    const box = {
      x: Math.min(a.x, b.x),
      y: Math.min(a.y, b.y),
      w: Math.abs(a.x - b.x),
      h: Math.abs(a.y - b.y),
    };
    return { a, b, box };
  });
}

function catchesStroke(lasso: readonly Edge[], stroke: Stroke): boolean {
  const { points } = stroke;
  const [first] = points;
  if (!first) return false;
  if (inside(first, lasso)) return true;
  // The rest of the stroke lies outside as well, unless the lasso's line runs through it.
  const inked = inkBox(stroke);
  const near = lasso.filter(({ box }) => overlap(inked, box));
  if (near.length === 0) return false;
  return points.some((point, index) => {
    const before = points[index - 1] ?? point;
    const half = Math.max(paintedInkWidth(stroke, before), paintedInkWidth(stroke, point)) / 2;
    return near.some(({ a, b }) => segmentDistSq(before, point, a, b) <= half ** 2);
  });
}

function catchesBox(lasso: readonly Edge[], box: RotatedBox): boolean {
  if (!isVisibleBox(box)) return false;
  const corners = boxCorners(box);
  return (
    corners.some((corner) => inside(corner, lasso)) ||
    lasso.some(({ a }) => boxContains(box, a)) ||
    ring(corners).some((one) => lasso.some((other) => cross(one.a, one.b, other.a, other.b)))
  );
}

/** By the nonzero winding rule, so that a lasso that crosses itself holds everything it went around. */
function inside(point: Point, polygon: readonly Edge[]): boolean {
  let winding = 0;
  for (const { a, b } of polygon) {
    if (a.y <= point.y && point.y < b.y && sideOfLine(a, b, point) > 0) winding++;
    else if (b.y <= point.y && point.y < a.y && sideOfLine(a, b, point) < 0) winding--;
  }
  return winding !== 0;
}

function cross(a: Point, b: Point, c: Point, d: Point): boolean {
  return sideOfLine(a, b, c) * sideOfLine(a, b, d) < 0 && sideOfLine(c, d, a) * sideOfLine(c, d, b) < 0;
}

function segmentDistSq(a: Point, b: Point, c: Point, d: Point): number {
  if (cross(a, b, c, d)) return 0;
  return Math.min(distSq(a, c, d), distSq(b, c, d), distSq(c, a, b), distSq(d, a, b));
}
