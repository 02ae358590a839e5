// Leads the person from target to target and asks whether to keep the result; pointMethods.ts has what differs.

import type { CalModeKey } from "../../../shared/vexilo/calibration.ts";
import type { Outcome } from "../../../shared/vexilo/outcome.ts";
import { RED } from "../core/palette.ts";
import { createStage, type StagePoint, type StageSize, stageButtons } from "../stage/stage.ts";
import { button } from "../ui/controls.ts";
import { element } from "../ui/dom.ts";
import { dialogParts, pushLayer } from "../ui/layers.ts";
import { callSet } from "./actions.ts";
import { attachHoldPointer } from "./holdPointer.ts";
import { type Finish, obeyed, type Screen } from "./screen.ts";

type Store = () => Promise<Outcome<unknown, string>>;

export interface PointMethod {
  modeKey: CalModeKey;
  /** In the order they are taken. */
  targets(size: StageSize): StagePoint[];
  /** How far a target's cross reaches each way, and its line. */
  cross: { x: number; y: number; width: number };
  /** The radii around the current target. */
  rings(tick: number): number[];
  /** Asked of the frame before it gets its default data. */
  prepare(again: boolean): Promise<void>;
  sendDefaults(): Promise<Outcome>;
  /** Its points are the frame's own coordinates, which no calibration changes. */
  isRaw?: boolean;
  /** False when the point has to be pressed again. */
  take(step: number, at: StagePoint, size: StageSize): Promise<boolean>;
  /** After the last point; gives what stores the result, or null if no display has such points. */
  compute(size: StageSize): Promise<Store | null>;
}

const RING_TICK_MS = 120;

/** Null for Cancel and Escape. */
function askSaveCal(): Promise<boolean | null> {
  return new Promise((resolve) => {
    const answer = (save: boolean) => () => {
      resolve(save);
      layer.close();
    };
    const layer = pushLayer({
      dialogClass: "dlg-message",
      content: dialogParts(
        "vexilo.cal.save_title",
        [element("p", { class: "message", "data-text": "vexilo.cal.save_tips" })],
        [
          button("vexilo.dialog.yes", answer(true), { id: "cal-yes", class: "primary" }),
          button("vexilo.dialog.no", answer(false), { id: "cal-no" }),
          button("vexilo.dialog.cancel", () => layer.close(), { id: "cal-cancel" }),
        ],
      ),
      onClose: () => resolve(null),
    });
  });
}

function paintTargets(
  surface: CanvasRenderingContext2D,
  targets: StagePoint[],
  current: StagePoint,
  rings: number[],
  cross: PointMethod["cross"],
): void {
  function circle({ x, y }: StagePoint, radius: number): void {
    surface.beginPath();
    surface.arc(x, y, radius, 0, 2 * Math.PI);
  }
  surface.fillStyle = "rgb(255, 200, 190)";
  for (const { x, y } of targets) {
    surface.fillRect(x - cross.x, Math.round(y - cross.width / 2), 2 * cross.x, cross.width);
    surface.fillRect(Math.round(x - cross.width / 2), y - cross.y, cross.width, 2 * cross.y);
  }
  surface.fillStyle = RED;
  surface.strokeStyle = surface.fillStyle;
  for (const radius of rings) {
    circle(current, radius);
    surface.stroke();
  }
  for (const target of targets) {
    circle(target, 5);
    surface.fill();
  }
}

export function createPointScreen(method: PointMethod, finish: Finish, ...extras: HTMLElement[]): Screen {
  let step = 0;
  /** Set while there is a result that is not stored. */
  let store: Store | null = null;
  /** Points that are taken through an older calibration give a wrong one. */
  let hasDefaults = false;
  let isOver = false;
  let turn = Promise.resolve();

  /** One thing after another, so that default data never follow the reset or the save that ends the screen. */
  function inTurn(work: () => Promise<void>): Promise<void> {
    turn = turn.then(() => (isOver ? undefined : work()));
    return turn;
  }

  function goTo(next: number): void {
    step = next;
    stage.element.dataset.step = String(step);
    stage.repaint();
  }

  function end(saved: boolean): void {
    isOver = true;
    finish(saved);
  }

  async function giveDefaults(): Promise<void> {
    hasDefaults = await obeyed(await method.sendDefaults());
  }

  async function start(again: boolean): Promise<void> {
    store = null;
    hold.release();
    await method.prepare(again);
    await giveDefaults();
    goTo(0);
  }

  async function discard(): Promise<void> {
    await obeyed(await callSet("reset", { modeKey: method.modeKey }), "vexilo.cal.reset_fail");
    end(false);
  }

  /** After Cancel or a failure the screen stays with its result, so that Exit can ask again. */
  async function leave(): Promise<void> {
    hold.release();
    if (isOver) return;
    const save = store ? await askSaveCal() : false;
    if (save === false) return discard();
    const reply = save && (await store?.());
    if (reply && (await obeyed(reply))) end(reply.ok);
    // The result is in force by now, and further points must not be taken through it.
    else if (!isOver && !method.isRaw) await giveDefaults();
  }

  async function takePoint(at: StagePoint): Promise<void> {
    if (!hasDefaults) return giveDefaults();
    const size = stage.size();
    if (!(await method.take(step, at, size))) return;
    if (step + 1 < method.targets(size).length) return goTo(step + 1);
    const result = await method.compute(size);
    if (result) {
      store = result;
      await leave();
    }
    if (!isOver) goTo(0);
  }

  const exit = () => inTurn(leave);
  const stage = createStage(
    {
      tickMs: RING_TICK_MS,
      cross: true,
      paint(surface, size, tick) {
        const targets = method.targets(size);
        paintTargets(surface, targets, targets[step]!, method.rings(tick), method.cross);
      },
    },
    ...extras,
    stageButtons(
      button("vexilo.common.exit", exit, { id: "cal-exit" }),
      button("vexilo.common.reset_cal", () => inTurn(() => start(true)), { id: "cal-restart" }),
    ),
  );
  stage.element.dataset.mode = method.modeKey;
  const hold = attachHoldPointer(stage, { onHold: (at) => inTurn(() => takePoint(at)) });
  void inTurn(() => start(false));

  return {
    element: stage.element,
    exit,
    dispose(): void {
      isOver = true;
      hold.dispose();
      stage.dispose();
    },
  };
}
