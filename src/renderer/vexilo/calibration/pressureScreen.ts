/*
 * Paints a grid of small squares and has the person hold each one until its pressure value is set
 * in the frame. A held press reaches `take`, which reads the live value, sends it for that square
 * and marks the square if the frame accepts it. `calibrated` is the state they share: `take` adds
 * to it, `reset` empties it and `paint` turns it into colours, so both repaint afterwards.
 */
import { GREEN, LINE } from "../core/palette.ts";
import { createStage, type StagePoint, type StageSize, stageButtons } from "../stage/stage.ts";
import { button } from "../ui/controls.ts";
import { callSet } from "./actions.ts";
import { attachHoldPointer } from "./holdPointer.ts";
import { type Finish, obeyed, type Screen } from "./screen.ts";
import { SHAKE_TOUCH } from "./stillness.ts";
import { PRESSURE_GRID, type PressureTarget, pressureTargetAt, pressureTargets } from "./targets.ts";

/**
 * Made from the place in the grid, not from pixels, so a mark survives a change of stage size.
 */
const nameOf = ({ ix, iy }: PressureTarget) => `${ix},${iy}`;

/** Each value is set in the frame as its target is taken, so there is nothing to save. */
export function createPressureScreen(finish: Finish): Screen {
  const calibrated = new Set<string>();

  function paint(surface: CanvasRenderingContext2D, size: StageSize): void {
    const half = PRESSURE_GRID.halfSquare;
    // At 1920 by 1080 target 1,1 is at 120,120: its square covers 110 to 129, and its lines run
    // just outside, at 109 and 130.
    const targets = pressureTargets(size).map((target) => ({
      left: Math.round(target.x - half),
      top: Math.round(target.y - half),
      isDone: calibrated.has(nameOf(target)),
    }));
    surface.fillStyle = LINE;
    for (const left of new Set(targets.map((target) => target.left))) {
      for (const x of [left - 1, left + 2 * half]) surface.fillRect(x, 0, 1, size.height);
    }
    for (const top of new Set(targets.map((target) => target.top))) {
      for (const y of [top - 1, top + 2 * half]) surface.fillRect(0, y, size.width, 1);
    }
    for (const { left, top, isDone } of targets) {
      surface.fillStyle = isDone ? GREEN : "rgb(185, 189, 191)";
      surface.fillRect(left, top, 2 * half, 2 * half);
    }
  }

  async function take(at: StagePoint): Promise<void> {
    // The assertion leans on `where` below, which makes the same lookup. Looking up before the
    // first await keeps the target fixed while the frame answers.
    const target = pressureTargetAt(at, stage.size())!;
    const live = await callSet("pressureLive");
    const reply = await callSet("pressureSet", {
      value: live.ok ? live.value : 0,
      ix: target.ix,
      iy: target.iy,
    });
    if (reply.ok) calibrated.add(nameOf(target));
    // Comes before `obeyed`, which may wait until a notice has been read.
    stage.repaint();
    await obeyed(reply);
  }

  async function reset(): Promise<void> {
    if (await obeyed(await callSet("pressureReset"), "vexilo.cal.reset_fail")) calibrated.clear();
    stage.repaint();
  }

  const exit = () => finish(false);
  const stage = createStage(
    { paint },
    stageButtons(
      button("vexilo.common.exit", exit, { id: "cal-exit" }),
      button("vexilo.common.reset_cal", reset, { id: "cal-restart" }),
    ),
  );
  stage.element.dataset.mode = "pressure";
  const hold = attachHoldPointer(stage, {
    onHold: take,
    where: (at) => pressureTargetAt(at, stage.size()) !== undefined,
    shake: SHAKE_TOUCH,
  });

  return {
    element: stage.element,
    exit,
    dispose(): void {
      hold.dispose();
      stage.dispose();
    },
  };
}
