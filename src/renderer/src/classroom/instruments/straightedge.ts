/*
 * Gives a measuring instrument its shared controls and behaviour on top of a frame. Readouts are
 * written from the state in the layout callback, while handle drags and clicks go in through the
 * frame's drags and change. The guide put into the shared set is the link to the pen side: it
 * exposes pose, outline and depth, and takes back a drawn length, which becomes measureDip in the
 * same state.
 */
import { createFrame, type Family, type Frame, type InstrumentLayer } from "./frame.ts";
import { handle, label, setText } from "./parts.ts";
import { type Gesture, type Measuring, move, otherScale, rotate, shownAngle, shownLength } from "./pose.ts";
import type { Outline, Straightedge } from "./snapping.ts";

export function straightedgeControls() {
  return {
    close: handle("dismiss", "ruler-close"),
    zoom: handle("zoomIn", "ruler-zoom"),
    unit: handle(undefined, "ruler-unit"),
    rotate: handle("rotateClockwise", "ruler-rotate"),
    stretch: handle("autofitWidth", "ruler-stretch"),
    angle: label("ruler-angle"),
    measure: label("ruler-measure"),
  };
}

interface StraightedgeOptions<State> {
  family: Family;
  state: State;
  /** With the controls among them. */
  parts: Element[];
  controls: ReturnType<typeof straightedgeControls>;
  grip: SVGElement;
  layout(state: State): void;
  outline(state: State): Outline;
  stretch: Gesture<State>;
  zoomRaises: boolean;
}

/** What ruler and set square have in common: their handles, and the length that a pen drew along them. */
export function buildStraightedge<State extends Measuring>(
  layer: InstrumentLayer,
  guides: Set<Straightedge>,
  options: StraightedgeOptions<State>,
): void {
  const { controls } = options;
  const frame = createFrame(layer, {
    ...options,
    secondHand: "takes over",
    layout(state) {
      setText(controls.unit, state.unit);
      setText(controls.angle, shownAngle(state.angle));
      setText(controls.measure, shownLength(state));
      options.layout(state);
    },
    // Reads the guide only when called, so it must not run before the guide below has been
    // assigned.
    onClose: () => guides.delete(guide),
  });
  const common: Frame<Measuring> = frame;
  const guide: Straightedge = {
    pose: frame.state,
    outline: () => options.outline(frame.state()),
    z: frame.z,
    showLength: (measureDip) => common.change({ measureDip }),
  };
  // A move or turn starts by dropping the drawn length, so the readout no longer shows it.
  const clearReadout = () => common.change({ measureDip: null });

  common.drags(options.grip, move, { start: clearReadout });
  common.drags(controls.rotate, rotate, { start: clearReadout });
  frame.drags(controls.stretch, options.stretch);
  controls.close.addEventListener("click", frame.close);
  controls.zoom.addEventListener("click", () => {
    if (options.zoomRaises) frame.raise();
    // One change sets both, so a length measured at the old scale is not shown at the new one.
    common.change({ scale: otherScale(frame.state()), measureDip: null });
  });
  controls.unit.addEventListener("click", () =>
    common.change({ unit: frame.state().unit === "cm" ? "mm" : "cm" }),
  );
  guides.add(guide);
}
