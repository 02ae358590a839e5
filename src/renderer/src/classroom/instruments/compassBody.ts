/*
 * Draws the legs, crossbar, hinge, tips, neck and knob from three points and two sizes, so that
 * the board and the small icon share one shape. Leg and crossbar widths follow the thickness,
 * while neck and knob follow the hinge's radius.
 */
import type { Point } from "../../document/document.ts";
import { advance, between, direction } from "../../document/vector.ts";
import { drawing } from "../../ui/element.ts";
import { polygon } from "../../ui/pathData.ts";
import { legQuad, strip, tipTri } from "./compassGeometry.ts";
import { outline } from "./parts.ts";

/** How far down the legs the crossbar joins them. */
export const crossbarShare = 0.46;
/** By the radius of the hinge. */
export const neck = { width: 0.55, height: 0.28 };
/**
 * The cap band and the close handle on the board are placed by these shares too.
 */
export const knob = { width: 0.42, height: 0.85 };

interface CompassBuild {
  hinge: Point;
  needle: Point;
  pencil: Point;
  /** The thickness of the legs. */
  thick: number;
  hingeRadius: number;
}

/** The metal of a compass, on the board and in its glyph. */
export function drawCompassBody({ hinge, needle, pencil, thick, hingeRadius }: CompassBuild): SVGElement[] {
  const disc = ({ x, y }: Point, r: number) => drawing("circle", { class: "body", cx: x, cy: y, r });
  function block(width: number, top: number, height: number, roundness: number): SVGElement {
    return drawing("rect", {
      class: "body",
      x: hinge.x - width / 2,
      y: top,
      width,
      height,
      rx: roundness * width,
    });
  }
  const way = direction(needle, pencil);
  // The crossbar reaches 0.45 of the thickness outward from each leg's middle line. The discs at
  // its ends have half its width as radius, which rounds them off.
  const left = advance(between(hinge, needle, crossbarShare), way, -0.45 * thick);
  const right = advance(between(hinge, pencil, crossbarShare), way, 0.45 * thick);
  const neckTop = hinge.y - hingeRadius * (1 + neck.height);
  // Later elements paint over earlier ones, so the hinge covers the leg tops. The neck is 1 longer
  // than its share and overlaps the hinge's rim.
  return [
    outline("body", polygon(legQuad(hinge, needle, thick))),
    outline("body", polygon(legQuad(hinge, pencil, thick))),
    outline("body", polygon(strip(left, right, 0.3 * thick))),
    disc(left, 0.15 * thick),
    disc(right, 0.15 * thick),
    disc(hinge, hingeRadius),
    outline("needle", polygon(tipTri(hinge, needle, thick))),
    outline("pencil", polygon(tipTri(hinge, pencil, thick))),
    block(neck.width * hingeRadius, neckTop, neck.height * hingeRadius + 1, 0.15),
    block(knob.width * hingeRadius, neckTop - knob.height * hingeRadius, knob.height * hingeRadius, 0.2),
  ];
}
