/*
 * The canvas that fills a window, for calibration, pressure, trim and the hotkey guide. Its element is the content of
 * a full layer, and it draws once that is in the page.
 *   const stage = createStage({ paint, tickMs: 120, cross: true }, stageButtons(exit, reset));
 *   stage.repaint();
 *   stage.dispose();      // when the layer closes
 */
import type { Size } from "../../../shared/size.ts";
import { element } from "../../src/ui/element.ts";
import { PAGE } from "../core/palette.ts";
import "./stage.css";

export type StageSize = Size;

export interface StagePoint {
  x: number;
  y: number;
}

export type StageArea = StagePoint & StageSize;

interface StageOptions {
  /** On the page's colour, in CSS pixels. `tick` counts the beats since the start or the last `restartTicks`. */
  paint(surface: CanvasRenderingContext2D, size: StageSize, tick: number): void;
  /** Before the first painting, and whenever the size has changed. */
  layout?(size: StageSize): void;
  /** The beat of an animation. */
  tickMs?: number;
  /** A red cross takes the place of the system's pointer. */
  cross?: boolean;
}

export type Stage = ReturnType<typeof createStage>;

/** Side by side in the middle of the stage; `--stage-buttons-drop` moves them down. */
export const stageButtons = (...buttons: HTMLElement[]): HTMLElement =>
  element("div", { class: "stage-buttons" }, ...buttons);

export const isOnButton = ({ target }: Event): boolean =>
  target instanceof Element && target.closest("button") !== null;

export function createStage({ paint, layout, tickMs, cross }: StageOptions, ...controls: HTMLElement[]) {
  const canvas = element("canvas");
  const surface = canvas.getContext("2d", { alpha: false })!;
  const root = element("div", { class: "stage", dir: "ltr" }, canvas, ...controls);
  let size: StageSize | null = null;
  let tick = 0;
  let timer: number | undefined;

  function clipTo(areas: readonly StageArea[]): void {
    const pixels = (length: number) => Math.floor(length * devicePixelRatio);
    surface.beginPath();
    // Along whole pixels, or the edges would show.
    for (const { x, y, width, height } of areas) {
      surface.rect(pixels(x), pixels(y), pixels(width) + 2, pixels(height) + 2);
    }
    surface.clip();
  }

  /** Only what lies in the areas; null is everything. */
  function repaintIn(areas: readonly StageArea[] | null): void {
    if (!size) return;
    const width = Math.max(1, Math.round(size.width * devicePixelRatio));
    const height = Math.max(1, Math.round(size.height * devicePixelRatio));
    const isResized = canvas.width !== width || canvas.height !== height;
    if (isResized) Object.assign(canvas, { width, height });
    surface.save();
    if (areas && !isResized) clipTo(areas);
    surface.fillStyle = PAGE;
    surface.fillRect(0, 0, width, height);
    surface.scale(devicePixelRatio, devicePixelRatio);
    paint(surface, size, tick);
    surface.restore();
  }

  const repaint = () => repaintIn(null);

  const measure = (): StageSize => ({
    width: root.clientWidth || innerWidth,
    height: root.clientHeight || innerHeight,
  });

  const sizes = new ResizeObserver(() => {
    size = measure();
    layout?.(size);
    repaint();
  });
  sizes.observe(root);

  const stopTicks = () => clearInterval(timer);

  function restartTicks(): void {
    stopTicks();
    tick = 0;
    repaint();
    if (!tickMs) return;
    timer = window.setInterval(() => {
      tick++;
      repaint();
    }, tickMs);
  }

  function pointOf({ clientX, clientY }: MouseEvent): StagePoint {
    const { left, top } = root.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  }

  if (cross) {
    const mark = element("div", { class: "stage-cross", hidden: true });
    const placeCross = (event: PointerEvent) => {
      const { x, y } = pointOf(event);
      mark.style.translate = `${x}px ${y}px`;
      mark.hidden = false;
    };
    root.append(mark);
    root.classList.add("with-cross");
    root.addEventListener("pointerdown", placeCross);
    root.addEventListener("pointermove", placeCross);
  }
  // A finger that is held still would open the system's menu and be cancelled by it.
  root.addEventListener("contextmenu", (event) => event.preventDefault());
  restartTicks();

  return {
    element: root,
    size: measure,
    pointOf,
    repaint,
    repaintIn,
    restartTicks,
    stopTicks,
    dispose(): void {
      stopTicks();
      sizes.disconnect();
    },
  };
}
