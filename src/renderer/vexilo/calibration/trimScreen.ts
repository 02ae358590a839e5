/*
 * Shows four lines with a pair of arrows each, and sends every click to the frame as a small
 * change of its calibration rectangle. The lines stay where they are; the effect is read from the
 * frame's reply, which fills the readout and says whether the frame is mirrored. That flag and the
 * chosen step are shared state which the next click uses, so a first change of zero is sent at the
 * end of the setup to fetch them.
 */
import type { CalibActions } from "../../../shared/vexilo/calibration.ts";
import { BLUE } from "../core/palette.ts";
import { createStage, type StageSize, stageButtons } from "../stage/stage.ts";
import { button, option } from "../ui/controls.ts";
import { scaleOf } from "../ui/designGrid.ts";
import { element } from "../ui/dom.ts";
import { callSet, isCalibUiTest } from "./actions.ts";
import { type Finish, obeyed, type Screen } from "./screen.ts";
import { type TrimEdge, trimDelta } from "./targets.ts";

const STEPS = [1, 3, 5, 10];
const EDGES: readonly TrimEdge[] = ["y1", "y2", "x1", "x2"];
const ARROW_SIZE = 24;

/**
 * An edge named by x is a vertical line, so its arrows lie left and right of it.
 */
const isUpright = (edge: TrimEdge) => edge.startsWith("x");

function linesOf({ width, height }: StageSize): Record<TrimEdge, number> {
  const { sx, sy } = scaleOf(width, height);
  return { x1: sx(70), x2: width - sx(70), y1: sy(70), y2: height - sy(70) };
}

function paint(surface: CanvasRenderingContext2D, size: StageSize): void {
  const { x1, x2, y1, y2 } = linesOf(size);
  surface.fillStyle = BLUE;
  for (const x of [x1, x2]) surface.fillRect(x - 1, 1, 3, size.height - 2);
  for (const y of [y1, y2]) surface.fillRect(1, y - 1, size.width - 2, 3);
}

/** Nudges the edges of the 2-point data. What Exit leaves unsaved holds until the frame loses its power. */
export function createTrimScreen(finish: Finish): Screen {
  const readout = element("output", { id: "trim-readout" });
  let step = 5;
  let mirrored = false;

  async function nudge(delta: Parameters<CalibActions["trimAdjust"]>[0]): Promise<void> {
    const reply = await callSet("trimAdjust", delta);
    if (reply.ok) {
      mirrored = reply.reverse !== 0;
      readout.value = reply.hex;
    } else if (isCalibUiTest()) {
      // The same corners as `DEFAULT_CAL2`, in hex; a value already shown is kept.
      readout.value ||= "200-200-E00-E00";
    }
    await obeyed(reply);
  }

  async function save(): Promise<void> {
    const reply = await callSet("trimSave");
    // `obeyed` also lets a UI test without a frame pass, so `reply.ok` is handed on: the window
    // then closes, but with nothing reported as saved.
    if (await obeyed(reply)) finish(reply.ok);
  }

  const arrows = EDGES.flatMap((edge) =>
    ([-1, 1] as const).map((way) => {
      const points = (isUpright(edge) ? "lr" : "ud")[way < 0 ? 0 : 1]!;
      const root = element("button", {
        type: "button",
        id: `trim-${edge}${points}`,
        class: `trim-arrow ${points}`,
      });
      // `step` and `mirrored` are read at the click, not when the arrow is made. With step 5, the
      // left arrow of x1 sends dx1 5, or dx2 -5 on a mirrored frame.
      root.addEventListener("click", () => void nudge(trimDelta(edge, way, step, mirrored)));
      return { root, edge, way };
    }),
  );

  function layout(size: StageSize): void {
    const lines = linesOf(size);
    for (const { root, edge, way } of arrows) {
      // The 24 px arrow before a line starts 30 px ahead and so ends 6 px short of it; the one
      // after starts 8 px past it.
      const across = lines[edge] + (way < 0 ? -30 : 8);
      const along = ((isUpright(edge) ? size.height : size.width) - ARROW_SIZE) / 2;
      root.style.left = `${isUpright(edge) ? across : along}px`;
      root.style.top = `${isUpright(edge) ? along : across}px`;
    }
  }

  const choices = STEPS.map((value) => {
    const { root, input } = option(
      "radio",
      { fixed: String(value) },
      { name: "step", value, checked: value === step },
    );
    input.addEventListener("change", () => {
      step = value;
    });
    return root;
  });

  const exit = () => finish(false);
  const stage = createStage(
    { paint, layout, cross: true },
    ...arrows.map(({ root }) => root),
    readout,
    element("div", { class: "trim-steps" }, "STEP:", ...choices),
    stageButtons(
      button("vexilo.common.save", save, { id: "trim-save" }),
      button("vexilo.common.exit", exit, { id: "cal-exit" }),
    ),
  );
  stage.element.dataset.mode = "trim";
  // Moves nothing, but the reply brings the current data and the mirroring.
  void nudge({ dx1: 0, dx2: 0, dy1: 0, dy2: 0 });
  return { element: stage.element, exit, dispose: stage.dispose };
}
