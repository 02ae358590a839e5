import { clamp } from "../../../../shared/clamp.ts";
import type { Point } from "../../document/document.ts";
import { across, advance, direction, distance, dot, minus, times } from "../../document/vector.ts";

/** How far to either side of an edge a pen is meant for that edge, in dip at scale 1. */
export const edgeBand = 10;

export interface InstrumentEdge {
  a: Point;
  b: Point;
  /** Any point on the instrument's side of the edge. */
  hint: Point;
}

function inwardNormal({ a, b, hint }: InstrumentEdge): Point {
  const normal = across(direction(a, b));
  return dot(normal, minus(hint, a)) > 0 ? normal : times(normal, -1);
}

/** How far along the edge's line a point lies. */
export const along = ({ a, b }: InstrumentEdge, point: Point): number =>
  dot(minus(point, a), direction(a, b));

/** How far inside the edge's line a point lies; negative outside. */
export const depthOf = (edge: InstrumentEdge, point: Point): number =>
  dot(minus(point, edge.a), inwardNormal(edge));

/** The point so far along the edge, but not beyond its ends, and so far inside it. */
export function placeOnEdge(edge: InstrumentEdge, gone: number, inset = 0): Point {
  const { a, b } = edge;
  return advance(advance(a, direction(a, b), clamp(gone, 0, distance(a, b))), inwardNormal(edge), inset);
}

export function inBand(edge: InstrumentEdge, point: Point, depth: number): boolean {
  const gone = along(edge, point);
  return gone >= 0 && gone <= distance(edge.a, edge.b) && Math.abs(depthOf(edge, point)) <= depth + 0.001;
}
