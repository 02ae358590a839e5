/*
 * Builds one protractor from DOM and SVG parts and hands them to a frame, which holds its state
 * and lays it out again through layoutProtractor. What depends on the radius alone is drawn in
 * draw; the arms, the handles at their ends and the two texts are set at each layout. Gestures and
 * the zoom click don't touch the parts: they yield new values for the state, and the layout
 * follows from that.
 */
import type { Point } from "../../document/document.ts";
import { at, zero } from "../../document/vector.ts";
import { drawing } from "../../ui/element.ts";
import { polyline } from "../../ui/pathData.ts";
import { createFrame, type InstrumentLayer } from "./frame.ts";
import { drawScale, handle, label, numeralWidth, outline, perSize, place, setText, sheet } from "./parts.ts";
import { handleGap, handleSize, move, otherScale, rotate, shownAngle } from "./pose.ts";
import {
  enlarge,
  type Protractor,
  placeProtractor,
  protArc,
  protractorScale,
  reading,
  swing,
  tens,
} from "./protractorGeometry.ts";

/** How far outside the arc the arms end in their handles. */
const protOutset = 76;
/** From each end of the baseline to the outermost handle. */
const protToolbarInset = 98;

/**
 * The arc runs from the left end over the top to the right one, since y grows downward and the
 * sweep flag is 1. It is left open, so that the divider gets no baseline; the body closes it with
 * Z.
 */
export const halfCircle = (radius: number): string => `M${-radius} 0A${radius} ${radius} 0 0 1 ${radius} 0`;

export function buildProtractor(layer: InstrumentLayer, center: Point): void {
  const face = sheet("ruler-ticks");
  const grip = outline("ruler-grab");
  const arms = outline("arms");
  const close = handle("dismiss", "ruler-close");
  const zoom = handle("zoomIn", "ruler-zoom");
  const turn = handle("rotateClockwise", "ruler-rotate");
  const stretch = handle("autofitWidth", "ruler-stretch");
  const rays = (["ray1", "ray2"] as const).map((ray) => ({
    ray,
    button: handle(undefined, "protractor-ray"),
  }));
  const angleLabel = label("ruler-angle");
  const readLabel = label("protractor-read");

  const draw = perSize((radius) => {
    const halfDisc = `${halfCircle(radius)}Z`;
    // One spoke for each ten degrees, 19 with both ends of the baseline. They start 52 from the
    // vertex and stop 71 short of the arc, which keeps them clear of both rows of numerals.
    const spokes = tens.map((degree) => polyline([protArc(52, degree), protArc(radius - 71, degree)]));
    // The order is the order of painting: the arms lie over the scale and the vertex dot over the
    // arms. The arms are the same element each time, so their path outlives a redraw.
    face.replaceChildren(
      outline("body", halfDisc),
      outline("spokes", spokes.join("")),
      outline("divider", halfCircle(radius - 37)),
      drawScale(protractorScale(radius, numeralWidth)),
      outline("ticks", polyline([at(-radius, 0), at(radius, 0)])),
      arms,
      drawing("circle", { class: "vertex", r: 4 }),
    );
    grip.setAttribute("d", halfDisc);
    const outer = radius - protToolbarInset;
    // One handle and one gap nearer the middle than the outer ones; the left and the right half
    // mirror each other.
    const inner = outer - handleSize - handleGap;
    const inRow = (part: HTMLElement, x: number) => place(part, at(x, -20));
    inRow(close, -outer);
    inRow(zoom, -inner);
    for (const part of [angleLabel, turn]) inRow(part, inner);
    inRow(stretch, outer);
  });

  function layoutProtractor(state: Protractor): void {
    draw(state.radius);
    // With the arms of a new protractor, at 0 and 90, the ends lie straight left of the vertex and
    // straight above it.
    const endOf = (ray: "ray1" | "ray2") => protArc(state.radius + protOutset, state[ray]);
    const way = polyline([endOf("ray1"), zero, endOf("ray2")]);
    // The path depends only on the radius and the two rays, so a layout after a mere move or turn
    // finds it unchanged and leaves the attribute alone.
    if (arms.getAttribute("d") !== way) arms.setAttribute("d", way);
    for (const { ray, button } of rays) place(button, endOf(ray));
    setText(angleLabel, shownAngle(state.angle));
    // The reading is the difference without its sign, so arms at 30 and 120 give 90 whichever of
    // them is ray1.
    setText(readLabel, `∠${reading(state)}°`);
  }

  const handles = [close, zoom, turn, stretch, ...rays.map(({ button }) => button)];
  const frame = createFrame(layer, {
    family: "protractor",
    state: placeProtractor(center),
    parts: [face, sheet("protractor-hit", grip), angleLabel, readLabel, ...handles],
    layout: layoutProtractor,
    secondHand: "takes over",
  });
  frame.drags(grip, move);
  frame.drags(turn, rotate);
  frame.drags(stretch, enlarge);
  // Each button gets a swing of its own, which changes only its ray and leaves the other arm where
  // it stands.
  for (const { ray, button } of rays) frame.drags(button, swing(ray));
  close.addEventListener("click", frame.close);
  zoom.addEventListener("click", () => {
    frame.raise();
    frame.change({ scale: otherScale(frame.state()) });
  });
}
