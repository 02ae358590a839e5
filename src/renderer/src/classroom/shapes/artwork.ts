/*
 * Turns drawn outlines, kept as path data, into rows of points that fit a dragged box. On first
 * use `svgRef` traces each outline into short straight pieces, measures the common frame and
 * respaces the points evenly; the result is kept for later drags. After that a drag costs only the
 * mapping of the stored points onto its box.
 */
import { type Bounds, pointBounds } from "../../document/rotatedBox.ts";
import { at, between, distance } from "../../document/vector.ts";
import { bezierPoint, mapUniform, type Path, steps } from "./sampling.ts";

/* The shapes that an artist drew. Each outline is closed path data of one absolute move and absolute cubic curves. */

export const flamePaths = [
  "M187.899,164.809 C185.803,214.868 144.574,254.812 94.000,254.812 C42.085,254.812 -0.000,211.312 -0.000,160.812 C-0.000,154.062 -0.121,140.572 10.000,117.812 C16.057,104.191 19.856,95.634 22.000,87.812 C23.178,83.513 25.469,76.683 32.000,87.812 C35.851,94.374 36.000,103.812 36.000,103.812 C36.000,103.812 50.328,92.817 60.000,71.812 C74.179,41.019 62.866,22.612 59.000,9.812 C57.662,5.384 56.822,-2.574 66.000,0.812 C75.352,4.263 100.076,21.570 113.000,39.812 C131.445,65.847 138.000,90.812 138.000,90.812 C138.000,90.812 143.906,83.482 146.000,75.812 C148.365,67.151 148.400,58.573 155.999,67.813 C163.226,76.600 173.959,93.113 180.000,108.812 C190.969,137.321 187.899,164.809 187.899,164.809 Z",
  "M94.000,254.812 C58.101,254.812 29.000,225.711 29.000,189.812 C29.000,168.151 37.729,155.000 55.896,137.166 C67.528,125.747 78.415,111.722 83.042,102.172 C83.953,100.292 86.026,90.495 94.019,101.966 C98.212,107.982 104.785,118.681 109.000,127.812 C116.266,143.555 118.000,158.812 118.000,158.812 C118.000,158.812 125.121,154.616 130.000,143.812 C131.573,140.330 134.753,127.148 143.643,140.328 C150.166,150.000 159.127,167.390 159.000,189.812 C159.000,225.711 129.898,254.812 94.000,254.812 Z",
  "M95.000,183.812 C104.250,183.812 104.250,200.941 116.000,223.812 C123.824,239.041 112.121,254.812 95.000,254.812 C77.879,254.812 69.000,240.933 69.000,223.812 C69.000,206.692 85.750,183.812 95.000,183.812 Z",
];

export const cloudPaths = [
  "M62,177.25 C27.8,177.25 0,152 0,120 C0,92 21,69 49,64 C52,44 70,30 90,31 C98,31.4 106,34 112,39 C124,15 148,0 176,0 C213,0 243,27 248,62.5 C281,64 306.67,89 306.67,120 C306.67,152 279,177.25 245,177.25 Z",
];

/** Straight pieces that stand in for one curve while it is measured. */
const piecesPerCurve = 64;

/**
 * Both are in the units of the artwork, before any box is known. The one frame covers all paths,
 * which keeps them in place relative to each other.
 */
interface MeasuredArtwork {
  frame: Bounds;
  paths: Path[];
}

/**
 * The key is the array itself, not its contents, so callers must pass the same constant each time.
 * A fresh array would be measured again and stay in the map.
 */
const svgCache = new Map<readonly string[], MeasuredArtwork>();

/**
 * Reads nothing but the number pairs and skips the letters: the first pair is the start, and each
 * further three are two control points and an end. Other path commands would be misread.
 */
function trace(outline: string): Path {
  const [start, ...curves] = [...outline.matchAll(/(-?[\d.]+),(-?[\d.]+)/g)].map(([, x, y]) =>
    at(Number(x), Number(y)),
  );
  const way = [start!];
  for (let index = 0; index < curves.length; index += 3) {
    const curve = [way.at(-1)!, curves[index]!, curves[index + 1]!, curves[index + 2]!] as const;
    way.push(...steps(piecesPerCurve, (share) => bezierPoint(curve, share)));
  }
  return [...way, start!];
}

/** The same way in equal steps of at most one unit. */
function flatten(way: Path): Path {
  // Holds the length of the way up to each point, so `reached[index]` belongs to `way[index]`.
  const reached = [0];
  for (const [index, point] of way.slice(1).entries()) {
    reached.push(reached[index]! + distance(way[index]!, point));
  }
  const total = reached.at(-1)!;
  // Kept between the calls, since `gone` only grows; the whole way is walked once.
  let next = 1;
  // A way of 10.4 units gets 11 steps of about 0.95.
  const further = steps(Math.ceil(total), (share) => {
    const gone = total * share;
    // Stops at the first point not short of `gone`, so the piece before it has a length above
    // zero. The doubled closing point of `trace` therefore causes no division by zero.
    while (reached[next]! < gone) next++;
    const before = reached[next - 1]!;
    return between(way[next - 1]!, way[next]!, (gone - before) / (reached[next]! - before));
  });
  return [way[0]!, ...further];
}

function svgRef(artwork: readonly string[]): MeasuredArtwork {
  let measured = svgCache.get(artwork);
  if (!measured) {
    const ways = artwork.map(trace);
    // The frame comes from the traced points, as control points may lie outside the curve.
    measured = { frame: pointBounds(ways.flat())!, paths: ways.map(flatten) };
    svgCache.set(artwork, measured);
  }
  return measured;
}

/** The artwork in the middle of the box, with its own proportions. */
export function sampleSvgUniform(artwork: readonly string[], box: Bounds): Path[] {
  const { frame, paths } = svgRef(artwork);
  return paths.map((path) => mapUniform(box, frame, path));
}
