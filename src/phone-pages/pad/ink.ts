import type { Size } from "../../shared/size.ts";
import { drawLine, onViewportChange, type Point, part, placeStage, sizeCanvas } from "../page.ts";

const color = "#2A2E32";
const lineWidth = 2.4;
const leastStep = 0.4;
/** Some browsers know their size only a moment after loading. */
const secondLayoutMs = 120;

function viewportSize(): Size {
  const { width = 0, height = 0 } = window.visualViewport ?? {};
  return width > 1 && height > 1
    ? { width: Math.round(width), height: Math.round(height) }
    : { width: window.innerWidth, height: window.innerHeight };
}

/** Few browsers grant it. */
function askForLandscape(): void {
  const orientation: { lock?(to: string): Promise<void> } & object = screen.orientation ?? {};
  orientation.lock?.("landscape").catch(() => {});
}

/** The pad and what is written on it. It is always wider than high: on an upright phone the whole stage is turned. */
export function createPadInk(host: { takesInk(): boolean; changed(): void }) {
  const pad = part("pad");
  const canvas = part<HTMLCanvasElement>("ink");
  let strokes: Point[][] = [];
  let writing: { pointerId: number; points: Point[] } | undefined;
  let size: Size = { width: 0, height: 0 };
  /** The viewport's width while the stage is turned. */
  let turnedAt: number | undefined;
  let surface: CanvasRenderingContext2D;

  /** A tap leaves no line. */
  const lines = () => strokes.filter((points) => points.length >= 2);

  function layout(): void {
    const viewport = viewportSize();
    turnedAt = viewport.height > viewport.width ? viewport.width : undefined;
    placeStage(part("stage"), viewport, turnedAt !== undefined);
    const before = size;
    size = { width: Math.max(1, pad.clientWidth), height: Math.max(1, pad.clientHeight) };
    if (before.width > 1 && before.height > 1) {
      for (const point of strokes.flat()) {
        point.x *= size.width / before.width;
        point.y *= size.height / before.height;
      }
    }
    surface = sizeCanvas(canvas, size, devicePixelRatio || 1);
    for (const points of lines()) drawLine(surface, points, color, lineWidth);
  }

  function pointOf({ clientX, clientY }: PointerEvent): Point {
    const [x, y] = turnedAt === undefined ? [clientX, clientY] : [clientY, turnedAt - clientX];
    return { x: x - pad.offsetLeft, y: y - pad.offsetTop };
  }

  canvas.addEventListener("pointerdown", (event) => {
    canvas.setPointerCapture(event.pointerId);
    // A second finger, or the ball of the hand, must not break into the stroke.
    if (writing || !host.takesInk()) return;
    writing = { pointerId: event.pointerId, points: [pointOf(event)] };
    strokes.push(writing.points);
    askForLandscape();
    host.changed();
  });
  canvas.addEventListener("pointermove", (event) => {
    if (writing?.pointerId !== event.pointerId) return;
    const point = pointOf(event);
    const last = writing.points[writing.points.length - 1]!;
    if (Math.abs(point.x - last.x) < leastStep && Math.abs(point.y - last.y) < leastStep) return;
    writing.points.push(point);
    drawLine(surface, [last, point], color, lineWidth);
  });
  for (const type of ["pointerup", "pointercancel"] as const) {
    canvas.addEventListener(type, ({ pointerId }) => {
      if (writing?.pointerId !== pointerId) return;
      writing = undefined;
      host.changed();
    });
  }
  // Otherwise a flourish counts as a fling, and the tap on a button that follows only ends the fling.
  canvas.addEventListener("touchstart", (event) => event.preventDefault(), { passive: false });
  for (const type of ["contextmenu", "selectstart"])
    document.addEventListener(type, (event) => event.preventDefault());
  document.addEventListener("selectionchange", () => {
    if (getSelection()?.isCollapsed === false) getSelection()?.removeAllRanges();
  });

  layout();
  setTimeout(layout, secondLayoutMs);
  onViewportChange(layout);
  askForLandscape();
  return {
    lines,
    isBlank: () => !writing && lines().length === 0,
    clear(): void {
      strokes = [];
      writing = undefined;
      layout();
    },
  };
}
