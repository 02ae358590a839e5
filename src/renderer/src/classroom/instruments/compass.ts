/*
 * Puts a compass on the board and turns drags on its parts into changes of place, radius and
 * angle. The frame holds the state: a gesture returns changes, the frame merges them, moves the
 * root and calls layout, which redraws the shapes only for a new radius. Separate bands over the
 * metal take the presses. A drag on the lower pencil leg also previews an arc through the host and
 * commits its strokes at the end.
 */
import type { Point, Stroke } from "../../document/document.ts";
import { across, advance, at, between, direction, zero } from "../../document/vector.ts";
import type { EvenPen } from "../../ink/evenInk.ts";
import { polygon, polyline } from "../../ui/pathData.ts";
import type { InkPreview } from "../input/inkPreview.ts";
import { crossbarShare, drawCompassBody, knob, neck } from "./compassBody.ts";
import {
  arcStrokes,
  compassHingeRadius,
  hingeOf,
  placeCompass,
  sampleArc,
  spread,
  strip,
  sweep,
} from "./compassGeometry.ts";
import { createFrame, type InstrumentLayer } from "./frame.ts";
import { handle, label, outline, perSize, place, setText, sheet } from "./parts.ts";
import { dipPerCm, formatUnits, handleSize, move, normalize } from "./pose.ts";

const compassLegThick = 22;

export interface CompassHost {
  /** Whether a sweep that begins now draws. */
  penMode(): boolean;
  /**
   * Asked at each move and again at the end, so the arc takes the pen as it is then.
   */
  pen(): EvenPen;
  arc: InkPreview;
  /** Adds the strokes to the page as one undo step. */
  commit(strokes: Stroke[]): void;
}

export function buildCompass(layer: InstrumentLayer, host: CompassHost, center: Point): void {
  const body = sheet("compass-body");
  const bands = {
    pivot: outline("compass-band pivot"),
    rotate: outline("compass-band rotate"),
    sweep: outline("compass-band sweep"),
    cap: outline("compass-cap"),
  };
  const radiusLabel = label("compass-label");
  const close = handle("dismiss", "ruler-close");
  const radiusHandle = handle("autofitWidth", "ruler-stretch compass-radius");
  const hingeButton = handle("move", "compass-hinge");

  // This depends on the radius alone, with the needle at zero and the pencil on the x axis. The
  // root's transform does the turning, so a sweep redraws no shapes.
  const layoutCompass = perSize((radius) => {
    const thick = compassLegThick;
    const hinge = hingeOf(radius);
    const pencil = at(radius, 0);
    body.replaceChildren(
      outline("radius", polyline([zero, pencil])),
      ...drawCompassBody({ hinge, needle: zero, pencil, thick, hingeRadius: compassHingeRadius }),
    );
    const above = (height: number) => at(hinge.x, hinge.y - height);
    // 26 × (1 + 0.28 + 0.85) = 55.38 dip above the hinge's centre, from the shares the drawing
    // uses, so the cap band ends level with the knob.
    const knobTop = compassHingeRadius * (1 + neck.height + knob.height);
    // Above the crossbar the pencil leg only turns the compass; below it the same turn can draw.
    const split = between(hinge, pencil, crossbarShare);
    const placeBand = (band: SVGElement, from: Point, to: Point, thickness: number) =>
      band.setAttribute("d", polygon(strip(from, to, thickness)));
    placeBand(bands.pivot, hinge, zero, 1.25 * thick);
    placeBand(bands.rotate, hinge, split, 1.4 * thick);
    placeBand(bands.sweep, split, pencil, 1.4 * thick);
    placeBand(bands.cap, above(knobTop), above(compassHingeRadius), knob.width * compassHingeRadius);
    place(close, above(knobTop + 10 + handleSize / 2));
    place(hingeButton, hinge);
    place(
      radiusHandle,
      advance(between(hinge, pencil, 0.5), across(direction(pencil, hinge)), 0.95 * thick + 10),
    );
    place(radiusLabel, at(radius / 2, 6));
    setText(radiusLabel, `${formatUnits(radius / dipPerCm)} cm`);
  });

  const frame = createFrame(layer, {
    family: "compass",
    state: placeCompass(center),
    parts: [
      body,
      sheet("compass-hit", ...Object.values(bands)),
      radiusLabel,
      close,
      radiusHandle,
      hingeButton,
    ],
    layout({ radius, angle }) {
      layoutCompass(radius);
      // With the pencil on the left its figures would stand on their heads.
      radiusLabel.style.rotate = Math.abs(normalize(angle)) > 90 ? "180deg" : "";
    },
    // An arc under way is not given up.
    secondHand: "is ignored",
  });

  let inking = false;
  frame.holds(bands.pivot);
  frame.holds(bands.cap);
  frame.drags(hingeButton, move);
  frame.drags(radiusHandle, spread);
  frame.drags(bands.rotate, sweep);
  frame.drags(bands.sweep, sweep, {
    start() {
      // Settled at the press, so a change of tool midway neither starts nor stops the drawing.
      inking = host.penMode();
      // The frame runs this before it begins the gesture. Without it, a press released unmoved
      // would still carry the last turn and commit that arc again.
      frame.change({ accumulated: 0 });
    },
    moved() {
      if (inking) host.arc.show([sampleArc(frame.state())], host.pen());
    },
    end() {
      host.arc.clear();
      const strokes = inking ? arcStrokes(frame.state(), host.pen()) : [];
      if (strokes.length > 0) host.commit(strokes);
    },
  });
  close.addEventListener("click", frame.close);
}
