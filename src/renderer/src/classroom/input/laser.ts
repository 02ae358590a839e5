import { parseColor } from "../../document/color.ts";
import type { Point, StrokePoint } from "../../document/document.ts";
import { stretching } from "../../document/vector.ts";
import { boardBox, clearBoard, pointerOnBoard, restCanvas, sizeBitmap } from "../../document/zoom.ts";
import { createPenSession, type PenSession } from "../../ink/penSession.ts";

const fadeMs = 800;
const glowAlpha = 90 / 255;
/** Of the middle size, in dip; the others are scaled from it. */
const coreLine = 5;
const glowLine = 14;
const coreRadius = 3.5;
const glowRadius = 8;

/** Points at things without writing: one trail at a time, which fades once the pointer lifts. */
export interface LaserLayer {
  /** Positions are in window px. */
  begin(pointerId: number, x: number, y: number): void;
  move(pointerId: number, x: number, y: number): void;
  end(pointerId: number, x: number, y: number): void;
  setStyle(color: string, size: number): void;
  clear(): void;
  /** The board has another size, by these factors. */
  rescale(scale: Point): void;
  resize(): void;
}

interface Trail {
  pointerId: number;
  points: StrokePoint[];
  /** Where the pointer is; the smoothed points follow it. */
  tip: StrokePoint;
  session: PenSession;
  fade?: Animation;
}

export function createLaserLayer(layer: HTMLCanvasElement): LaserLayer {
  const surface = layer.getContext("2d")!;
  let color = "#e53935";
  let size = 4;
  let trail: Trail | undefined;

  const pointAt = (x: number, y: number): StrokePoint => ({ ...pointerOnBoard(layer, x, y), pressure: 1 });

  function paint(): void {
    clearBoard(surface, layer);
    restCanvas(layer, trail !== undefined);
    if (!trail) return;
    const { r, g, b } = parseColor(color) ?? { r: 229, g: 57, b: 53 };
    const scale = scaleOf(size);
    const line = trail.session.preview(trail.points, [trail.tip]);
    const tip = line.at(-1) ?? trail.tip;
    const path = new Path2D();
    for (const { x, y } of line) path.lineTo(x, y);
    surface.lineCap = "round";
    surface.lineJoin = "round";
    for (const [alpha, width, radius] of [
      [glowAlpha, glowLine, glowRadius],
      [1, coreLine, coreRadius],
    ] as const) {
      surface.strokeStyle = surface.fillStyle = `rgb(${r} ${g} ${b} / ${alpha})`;
      surface.lineWidth = width * scale;
      if (line.length > 1) surface.stroke(path);
      surface.beginPath();
      surface.arc(tip.x, tip.y, radius * scale, 0, 2 * Math.PI);
      surface.fill();
    }
  }

  function clear(): void {
    trail?.fade?.cancel();
    trail = undefined;
    paint();
  }

  /** The trail that the pointer is drawing now. */
  function drawnBy(pointerId: number): Trail | undefined {
    return trail?.pointerId === pointerId && !trail.fade ? trail : undefined;
  }

  return {
    begin(pointerId, x, y) {
      if (trail && !trail.fade) return;
      trail?.fade?.cancel();
      const start = pointAt(x, y);
      const session = createPenSession(true);
      session.seed(start);
      trail = { pointerId, points: [start], tip: start, session };
      paint();
    },

    move(pointerId, x, y) {
      const drawn = drawnBy(pointerId);
      if (!drawn) return;
      drawn.tip = pointAt(x, y);
      drawn.session.pushRaw(drawn.tip, false, drawn.points);
      paint();
    },

    end(pointerId, x, y) {
      const drawn = drawnBy(pointerId);
      if (!drawn) return;
      drawn.tip = pointAt(x, y);
      paint();
      // Held at its end, or the trail would flash up before it is cleared.
      drawn.fade = layer.animate({ opacity: [1, 0] }, { duration: fadeMs, fill: "forwards" });
      drawn.fade.onfinish = clear;
    },

    setStyle(nextColor, nextSize) {
      color = nextColor;
      size = nextSize;
      if (trail && !trail.fade) paint();
    },

    clear,

    rescale(scale) {
      if (!trail) return;
      const move = stretching(scale);
      trail.session.carry(move, trail.points);
      trail.tip = move(trail.tip);
    },

    resize() {
      const { width, height } = boardBox(layer);
      sizeBitmap(layer, width, height);
      paint();
    },
  };
}

function scaleOf(size: number): number {
  if (size < 3) return 0.6;
  return size < 5 ? 1 : 1.5;
}
