/*
 * Checks the outline polygon against a slower, independent measure of the same area. The vertices
 * that traceOutline emits are collected in an array; at each point of a grid, the winding count
 * says whether the polygon fills it and the distance says whether the moving nib covers it, and
 * the two must agree. The last test looks at where the vertices lie.
 */
import { expect, test } from "vitest";
import { type Nib, traceOutline } from "./outline.ts";

type Vertex = readonly [x: number, y: number];

function outlineOf(nibs: Nib[]): Vertex[] {
  const vertices: Vertex[] = [];
  const add = (x: number, y: number) => vertices.push([x, y]);
  // Closing adds no vertex here, since `windings` joins the last one to the first.
  traceOutline({ moveTo: add, lineTo: add, closePath() {} }, nibs);
  return vertices;
}

/** How often the polygon runs around the point, as the nonzero rule counts. */
function windings(polygon: Vertex[], x: number, y: number): number {
  let count = 0;
  for (const [index, [ax, ay]] of polygon.entries()) {
    const [bx, by] = polygon[(index + 1) % polygon.length]!;
    const side = (bx - ax) * (y - ay) - (x - ax) * (by - ay);
    // An edge owns its lower end but not its upper one, so a boundary that climbs through a vertex
    // at exactly this height counts once, not twice.
    if (ay <= y && by > y && side > 0) count++;
    else if (ay > y && by <= y && side < 0) count--;
  }
  return count;
}

/** How far the point lies outside the area that a nib covers while it moves and grows evenly; negative inside. */
function distance(nibs: Nib[], x: number, y: number): number {
  let nearest = Number.POSITIVE_INFINITY;
  for (const [index, to] of nibs.entries()) {
    // The first nib is its own predecessor, so a single dot is measured too.
    const from = nibs[index - 1] ?? to;
    for (let step = 0; step <= 50; step++) {
      const t = step / 50;
      const radius = from.radius + (to.radius - from.radius) * t;
      const reach = Math.hypot(x - from.x - (to.x - from.x) * t, y - from.y - (to.y - from.y) * t);
      nearest = Math.min(nearest, reach - radius);
    }
  }
  return nearest;
}

const nibs = (...values: [x: number, y: number, radius: number][]): Nib[] =>
  values.map(([x, y, radius]) => ({ x, y, radius }));

// Where one nib covers the next, the ratio in legBetween leaves its range: radii 20 and 5 at a
// distance of 5 give 3, which is clamped to 1.
test.each<[string, Nib[]]>([
  ["a dot", nibs([50, 50, 8])],
  ["two points with their own widths", nibs([20, 50, 2], [80, 60, 10])],
  ["a start without pressure", nibs([10, 50, 0], [50, 50, 9], [90, 50, 3])],
  ["a zigzag with sharp turns", nibs([20, 20, 6], [32, 80, 6], [44, 20, 6], [56, 80, 6], [68, 20, 6])],
  ["the corners of a shape", nibs([20, 20, 4], [80, 20, 4], [80, 80, 4], [20, 80, 4], [20, 20, 4])],
  ["the corners of a small square", nibs([20, 20, 1], [32, 20, 1], [32, 32, 1], [20, 32, 1], [20, 20, 1])],
  ["nibs that cover the next ones", nibs([50, 50, 20], [55, 50, 5], [60, 52, 2], [95, 60, 1])],
  ["nibs covered by the next one", nibs([30, 30, 1], [33, 33, 3], [40, 40, 25], [41, 40, 2])],
  [
    "wide ink of a hand that trembles",
    Array.from({ length: 80 }, (_, index) => ({
      x: 25 + index * 0.6 + Math.sin(index * 2.4) * 0.4,
      y: 50 + Math.cos(index * 1.9) * 0.4,
      radius: 10,
    })),
  ],
])("the outline covers what the nib covers, without holes: %s", (_name, way) => {
  const outline = outlineOf(way);
  const wrong: string[] = [];
  for (let y = 0.5; y < 100; y += 1.7) {
    for (let x = 0.5; x < 100; x += 1.7) {
      const outside = distance(way, x, y);
      // Close to the edge a polygon may differ from a curve.
      if (Math.abs(outside) < 0.25) continue;
      if ((windings(outline, x, y) !== 0) !== outside < 0) wrong.push(`${x},${y}`);
    }
  }
  expect(wrong).toEqual([]);
});

test("the way bends smoothly through fast ink and stays straight along the sides of a shape", () => {
  // Points 15 degrees apart make legs of about 9.1, short enough to be bent. The middle of a
  // straight leg would lie 0.3 inside the circle.
  const circle = Array.from({ length: 25 }, (_, index) => {
    const angle = (index / 24) * 2 * Math.PI;
    return { x: 50 + 35 * Math.cos(angle), y: 50 + 35 * Math.sin(angle), radius: 2 };
  });
  // Leaves out the round ends, which both sit at (85, 50).
  const outer = outlineOf(circle).filter(([x, y]) => x < 75 && Math.hypot(x - 50, y - 50) > 35);
  const radii = outer.map(([x, y]) => Math.hypot(x - 50, y - 50));
  expect(Math.max(...radii) - Math.min(...radii)).toBeLessThan(0.15);

  // The turn is only about 11 degrees, no corner; the legs stay straight because they are longer
  // than 24.
  const side = outlineOf(nibs([0, 0, 2], [100, 10, 2], [200, 0, 2])).filter(([x]) => x > 5 && x < 95);
  expect(side).toEqual([]);
});
