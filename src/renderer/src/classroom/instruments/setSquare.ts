/*
 * Builds one set square of either kind. The handles beside the vertical leg are placed once, while
 * the face, the grip and the handles in the far corner are renewed by draw whenever the horizontal
 * leg calls for it. The body, the divider and the grip are the same triangle at different depths,
 * so they stay parallel to the edges at any size. buildStraightedge takes over from there with the
 * shared controls, the geometry and the guides.
 */
import type { Point } from "../../document/document.ts";
import { at } from "../../document/vector.ts";
import { polygon } from "../../ui/pathData.ts";
import { edgeBand } from "./edge.ts";
import type { InstrumentLayer } from "./frame.ts";
import { drawScale, numeralWidth, outline, perSize, place, sheet } from "./parts.ts";
import { dipPerCm, handleGap, handleSize } from "./pose.ts";
import {
  edgeScale,
  insetCorners,
  legDefault,
  legRatio,
  placeSquare,
  resize,
  type SquareKind,
  scaleBandDepth,
  scaleSpans,
  squareLegs,
  squareOutline,
} from "./setSquareGeometry.ts";
import type { Straightedge } from "./snapping.ts";
import { buildStraightedge, straightedgeControls } from "./straightedge.ts";

/**
 * From the middle of one handle to the middle of the next.
 */
const pitch = handleSize + handleGap;
/** From the vertical leg to the middle of the handles beside it. */
const column = scaleBandDepth + 0.55 * handleSize + 6;
/** How high the close handle sits, by the vertical leg of a new set square. */
const closeShare: Record<SquareKind, number> = { square45: 0.48, square30: 0.8 };

export function buildSquare(
  layer: InstrumentLayer,
  guides: Set<Straightedge>,
  kind: SquareKind,
  center: Point,
): void {
  const controls = straightedgeControls();
  const face = sheet("ruler-ticks");
  const grip = outline("ruler-grab");

  // Reckoned from the default leg and not from the current one, so these handles stay put while
  // the triangle is resized. For square45 the close handle sits 10 * 1 * 0.48 = 4.8 cm above the
  // right angle, for square30 about 4.6 cm.
  const closeHeight = legDefault * legRatio[kind] * dipPerCm * closeShare[kind];
  place(controls.close, at(column, -closeHeight));
  // Up is negative, so adding a pitch puts the zoom one step below the close handle; the unit
  // comes two steps below.
  place(controls.zoom, at(column, pitch - closeHeight));
  place(controls.unit, at(column - handleSize / 2, 2 * pitch - closeHeight));
  place(controls.measure, at(scaleBandDepth + 12, -scaleBandDepth - 12));

  const draw = perSize((horiz) => {
    const legs = squareLegs({ kind, horiz });
    const triangle = (depth: number) => polygon(insetCorners(legs, depth));
    face.replaceChildren(
      outline("body", triangle(0)),
      ...scaleSpans({ kind, horiz }).map((span) => drawScale(edgeScale(span, numeralWidth))),
      outline("divider", triangle(scaleBandDepth)),
    );
    // The strips along the edges belong to the pen.
    grip.setAttribute("d", triangle(edgeBand));
    // The second corner is the one at the end of the horizontal leg. It is as deep inside from all
    // three sides, so the handle keeps its gap to the scale bands whatever the acute angle.
    const [, corner] = insetCorners(legs, scaleBandDepth + handleSize / 2 + handleGap);
    place(controls.stretch, corner);
    for (const part of [controls.angle, controls.rotate]) place(part, at(corner.x - pitch, corner.y));
  });

  buildStraightedge(layer, guides, {
    family: "set-square",
    state: placeSquare(kind, center),
    parts: [face, sheet("set-hit", grip), ...Object.values(controls)],
    controls,
    grip,
    // The kind never changes for a built set square, so the horizontal leg alone decides the
    // drawing.
    layout: ({ horiz }) => draw(horiz),
    outline: squareOutline,
    stretch: resize,
    zoomRaises: true,
  });
}
