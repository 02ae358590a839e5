/*
 * Builds the small pictures of the instruments as SVG elements. Each function works out a body
 * and, except for the compass, its ticks, then hands them to glyph, which sets the view and the
 * common line width. Shapes come from the same geometry helpers as the instruments themselves,
 * scaled either by the numbers or by the viewBox.
 */
import type { Point } from "../../document/document.ts";
import { at } from "../../document/vector.ts";
import { drawing } from "../../ui/element.ts";
import { polygon, polyline } from "../../ui/pathData.ts";
import { drawCompassBody } from "./compassBody.ts";
import { outline, tickPaths } from "./parts.ts";
import { dipPerCm } from "./pose.ts";
import { halfCircle } from "./protractor.ts";
import { protArc } from "./protractorGeometry.ts";
import { bodyHeight } from "./rulerGeometry.ts";
import { countTo, edgeTick, type Tick, type TickSizes, tickSize } from "./scale.ts";
import {
  insetCorners,
  type SquareSize,
  scaleBandDepth,
  scaleSpans,
  squareLegs,
} from "./setSquareGeometry.ts";

/* Each instrument in small, without numerals. */

const pickerStroke = (nominal: number) => Math.max(1, 1.7 * nominal);

/**
 * The line width is in units of the viewBox, not pixels, so a larger view needs a larger number
 * for the same look. Children inherit it unless they set their own, as tick paths do.
 */
function glyph(viewBox: string, lineWidth: number, ...children: SVGElement[]): SVGSVGElement {
  return drawing(
    "svg",
    {
      class: "instrument-icon",
      viewBox,
      width: 56,
      height: 56,
      "stroke-width": lineWidth,
      "aria-hidden": "true",
    },
    ...children,
  );
}

/** A view of 80 by 80 with the instrument's origin at this place. */
const viewFrom = ({ x, y }: Point, size = 80) => `${-x} ${-y} ${size} ${size}`;

export function drawStraightIcon(): SVGSVGElement {
  // Scales the ruler's height to 30 units; the spacing of the ticks and the corner radius shrink
  // by the same factor.
  const fit = 30 / bodyHeight;
  const sizes: TickSizes = { cm: [5.04, 1], half: [3.6, 1], mm: [2.16, 1] };
  const edge = { a: at(4.125, 25), b: at(76.375, 25), hint: at(40, 40) };
  const ticks = countTo(60).map((mm) =>
    edgeTick(edge, (mm * fit * dipPerCm) / 10, tickSize(sizes, mm), 1.25),
  );
  return glyph(
    "0 0 80 80",
    1,
    drawing("rect", { class: "body", x: 1, y: 25, width: 78, height: 30, rx: 4 * fit }),
    outline("divider", polyline([at(2.25, 37), at(77.75, 37)])),
    ...tickPaths(ticks),
  );
}

/** Drawn in the set square's own lengths, with a view that is as much larger. */
export function drawSetSquareIcon(size: SquareSize): SVGSVGElement {
  const legs = squareLegs(size);
  const fit = 72 / Math.max(legs.w, legs.h);
  // Widths are floored at 1 unit of an 80 view, then converted back to the square's lengths. With
  // a longer leg of 360, fit is 0.2 and the view 400, so line(1.35) gives 5, which is 1 in 80.
  const line = (nominal: number) => pickerStroke(nominal * fit) / fit;
  const sizes: TickSizes = { cm: [15, line(1.35)], half: [11, line(1)], mm: [7, line(0.8)] };
  const ticks = scaleSpans(size).flatMap(({ edge, start, cm }) =>
    countTo(10 * Math.floor(cm)).map((mm) =>
      edgeTick(edge, start + (mm * dipPerCm) / 10, mm === 0 ? [13.2, line(1.1)] : tickSize(sizes, mm)),
    ),
  );
  // The origin is the body's lower left corner, with the body above it. Half the spare width and
  // height on each side centres it.
  const view = 80 / fit;
  return glyph(
    viewFrom(at((view - legs.w) / 2, (view + legs.h) / 2), view),
    line(1.45),
    outline("body", polygon(insetCorners(legs, 0))),
    outline("divider", polygon(insetCorners(legs, scaleBandDepth))),
    ...tickPaths(ticks),
  );
}

export function drawProtractorIcon(): SVGSVGElement {
  const radius = 36;
  // Starting at 15 instead of 0 puts the second, shorter row midway between the ticks of the
  // first.
  const ticks = (first: number, length: number): Tick[] =>
    countTo((180 - first) / 30)
      .map((index) => first + 30 * index)
      .map((degree) => ({ from: protArc(radius, degree), to: protArc(radius - length, degree), width: 1 }));
  // The half circle rises 36 from its base line, so a base at 58 puts its middle at 40.
  return glyph(
    viewFrom(at(40, 40 + radius / 2)),
    1,
    outline("body", `${halfCircle(radius)}Z`),
    ...tickPaths(ticks(0, 7.5)),
    ...tickPaths(ticks(15, 4.5), "divider"),
    outline("divider", polyline([at(-radius, 0), at(radius, 0)])),
  );
}

export function drawCompassIcon(): SVGSVGElement {
  // The legs are far thicker for their length than on the board: 9.2 to about 59, against 22 to
  // 378.
  const build = { hinge: at(39, 17), needle: at(12, 70), pencil: at(66, 70), thick: 9.2, hingeRadius: 11.5 };
  return glyph("0 0 78 76", 1.6, ...drawCompassBody(build));
}
