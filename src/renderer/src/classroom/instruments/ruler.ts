/*
 * Builds one straight ruler: its face, the area to grab it by and its row of handles. The shared
 * straightedge controls are made first and placed here by the length; buildStraightedge then gets
 * them with the geometry and the set of guides. A change of length comes back through layout to
 * draw, which renews the face, the grip and the places in the row.
 */
import type { Point } from "../../document/document.ts";
import { at } from "../../document/vector.ts";
import { drawing, element } from "../../ui/element.ts";
import { polygon, polyline } from "../../ui/pathData.ts";
import { edgeBand } from "./edge.ts";
import type { InstrumentLayer } from "./frame.ts";
import { drawScale, outline, perSize, place, sheet } from "./parts.ts";
import { handleGap, handleSize } from "./pose.ts";
import { bodyHeight, placeStraight, rulerOutline, rulerScale, scaleBand, stretch } from "./rulerGeometry.ts";
import type { Straightedge } from "./snapping.ts";
import { buildStraightedge, straightedgeControls } from "./straightedge.ts";

/**
 * The ruler's own frame has y 0 along its middle, so the body reaches from -48 to 48 and the scale
 * edge is the negative side.
 */
const top = -bodyHeight / 2;
/**
 * At -48 + 69.12 = 21.12, below the scale band, which ends at -9.6.
 */
const handleRow = top + 0.72 * bodyHeight;
/** From each end to the middle of the outermost handle. */
const endInset = 40;

export function buildRuler(layer: InstrumentLayer, guides: Set<Straightedge>, center: Point): void {
  const controls = straightedgeControls();
  // The unit and the measure sit inside the readout, so only the remaining controls are listed as
  // parts beside it.
  const { unit, measure, ...others } = controls;
  const readout = element("div", { class: "ruler-readout" }, unit, measure);
  const face = sheet("ruler-ticks");
  const grip = outline("ruler-grab");

  const draw = perSize((length) => {
    face.replaceChildren(
      drawing("rect", { class: "body", y: top, width: length, height: bodyHeight, rx: 4 }),
      outline("ticks", polyline([at(4, top + scaleBand), at(length - 4, top + scaleBand)])),
      drawScale(rulerScale(length)),
    );
    // The strip along the scale belongs to the pen.
    grip.setAttribute(
      "d",
      polygon([at(0, top + edgeBand), at(length, top + edgeBand), at(length, -top), at(0, -top)]),
    );
    const inRow = (part: HTMLElement, x: number) => place(part, at(x, handleRow));
    inRow(controls.close, endInset);
    inRow(controls.zoom, endInset + handleSize + handleGap);
    inRow(readout, 99);
    // The angle and the rotate handle share one place.
    for (const part of [controls.angle, controls.rotate]) inRow(part, length - 108 + handleSize / 2);
    inRow(controls.stretch, length - endInset);
  });

  buildStraightedge(layer, guides, {
    family: "straight-ruler",
    state: placeStraight(center),
    parts: [face, sheet("ruler-hit", grip), readout, ...Object.values(others)],
    controls,
    grip,
    // The drawing depends on nothing but the length; position, angle and scale are no concern of
    // draw.
    layout: ({ length }) => draw(length),
    outline: rulerOutline,
    stretch,
    zoomRaises: false,
  });
}
