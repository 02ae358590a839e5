/*
 * Draws the small picture of each shape as an SVG element. Most are path data on the 24 by 24
 * grid, written out or computed at load by the functions that also shape the drawn figures. Flame
 * and cloud reuse the full artwork and bring a view box of their own. `shapeIcon` looks up both
 * tables and builds a new element on each call.
 */
import { at } from "../../document/vector.ts";
import { drawing } from "../../ui/element.ts";
import { polygon, polyline } from "../../ui/pathData.ts";
import { cloudPaths, flamePaths } from "./artwork.ts";
import { gridCenter, headCorners, regularPolygon, sunRays } from "./figures.ts";
import { buildShapePaths, type ShapeKind } from "./shapeGeometry.ts";

/**
 * The y axis points down, so `low` is the lower left corner and `high` the upper right.
 */
const [low, high] = [at(4, 20), at(20, 4)];
const shaft = polyline([low, high]);
const headUp = polyline(headCorners(low, high, 4.5));
const headDown = polyline(headCorners(high, low, 4.5));
/**
 * Has the form of an `Ellipse`, as `regularPolygon` expects. The star passes 3.5 / 8 with a radius
 * of 8, which puts its inner corners at radius 3.5.
 */
const circle = (radius: number) => ({ center: gridCenter, rx: radius, ry: radius });

/**
 * The record type demands an entry for each kind, so a new shape does not compile without an icon.
 */
const iconPaths: Record<ShapeKind, readonly string[]> = {
  line: [shaft],
  dashedLine: ["M4 20 L8 16 M10 14 L14 10 M16 8 L20 4"],
  arrow: [shaft, headUp],
  doubleArrow: [shaft, headUp, headDown],
  rectangle: ["M5 5 H19 V19 H5 Z"],
  roundedRect: ["M8 5 H16 A3 3 0 0 1 19 8 V16 A3 3 0 0 1 16 19 H8 A3 3 0 0 1 5 16 V8 A3 3 0 0 1 8 5 Z"],
  ellipse: ["M12 5 A7 7 0 0 1 12 19 A7 7 0 0 1 12 5 Z"],
  semicircle: ["M5 19 A7 7 0 1 1 19 19 Z"],
  sector: ["M12 5 A7 7 0 0 1 19 12 L12 12 L12 19 A7 7 0 0 1 12 5 Z"],
  equilateralTriangle: ["M12 5 L19 19 L5 19 Z"],
  rightTriangle: ["M5 5 L5 19 L19 19 Z"],
  parallelogram: ["M8 5 L19 5 L16 19 L5 19 Z"],
  diamond: ["M12 4 L20 12 L12 20 L4 12 Z"],
  trapezoid: ["M7 6 L17 6 L20 19 L4 19 Z"],
  rightTrapezoid: ["M5 6 L14 6 L20 19 L5 19 Z"],
  pentagon: [polygon(regularPolygon(circle(7.5), 5))],
  star: [polygon(regularPolygon(circle(8), 10, 3.5 / 8))],
  heart: [
    "M12 21.5 C6 17.5 3.5 13 3.5 9.5 C3.5 6 7 3.5 12 6.5 C17 3.5 20.5 6 20.5 9.5 C20.5 13 18 17.5 12 21.5 Z",
  ],
  lightning: ["M14 3 L8 13 L12 13 L10 21 L16 11 L12 11 Z"],
  flame: flamePaths,
  crescent: buildShapePaths("crescent", at(3, 3), at(21, 21)).map(polyline),
  sun: ["M12 7.5 A4.5 4.5 0 0 1 12 16.5 A4.5 4.5 0 0 1 12 7.5 Z", ...sunRays.map(polygon)],
  cloud: cloudPaths,
  medal: [
    "M12 2.5 A5.5 5.5 0 1 1 12 13.5 A5.5 5.5 0 1 1 12 2.5 Z",
    "M12 5.5 A2.5 2.5 0 1 1 12 10.5 A2.5 2.5 0 1 1 12 5.5 Z",
    "M9.5 13 L6 20 L8 22.5 L10.5 20 L11 13.3 Z",
    "M13 13.3 L14 20 L16 22.5 L18 20 L14.5 13 Z",
  ],
};

/**
 * Square view boxes that centre the artwork. The cloud is 306.67 wide and 177.25 high; half the
 * difference, 64.71, is left above and below it.
 */
const artworkFrames: Partial<Record<ShapeKind, string>> = {
  flame: "-33 0 255 255",
  cloud: "0 -64.71 306.67 306.67",
};

export function shapeIcon(kind: ShapeKind): SVGSVGElement {
  // Undefined for shapes on the grid, which then get the plain view box and ordinary strokes.
  const frame = artworkFrames[kind];
  return drawing(
    "svg",
    { class: "shape-icon", viewBox: frame ?? "0 0 24 24", width: 28, height: 28, "aria-hidden": "true" },
    // Artwork is ten times the size of the grid, and its lines would shrink with it.
    ...iconPaths[kind].map((d) =>
      drawing("path", { d, "vector-effect": frame ? "non-scaling-stroke" : false }),
    ),
  );
}
