import type { StageArea, StagePoint, StageSize } from "../stage/stage.ts";

export interface Stroke {
  color: string;
  width: number;
  pts: StagePoint[];
}

const GRID_LINE = { color: "rgba(0, 0, 0, 0.3137)", width: 0.5 };

export function paintGrid(
  surface: CanvasRenderingContext2D,
  { width, height }: StageSize,
  cell: number,
): void {
  if (cell <= 0) return;
  surface.beginPath();
  for (let y = cell - 0.5; y < height; y += cell) {
    surface.moveTo(0, y);
    surface.lineTo(width, y);
  }
  for (let x = cell - 0.5; x < width; x += cell) {
    surface.moveTo(x, 0);
    surface.lineTo(x, height);
  }
  surface.strokeStyle = GRID_LINE.color;
  surface.lineWidth = GRID_LINE.width;
  surface.stroke();
}

/**
 * A stroke has one piece for each point, from the middle between it and the point before to the middle between it
 * and the next, so it shows no corners. Paints the pieces from `from` up to, but without, `to`.
 */
export function paintStroke(
  surface: CanvasRenderingContext2D,
  { color, width, pts }: Stroke,
  from = 0,
  to = pts.length,
): void {
  surface.beginPath();
  if (pts.length === 1) {
    surface.fillStyle = color;
    surface.arc(pts[0]!.x, pts[0]!.y, Math.max(0.5, width / 2), 0, 2 * Math.PI);
    surface.fill();
    return;
  }
  function startOf(piece: number): [number, number] {
    const before = pts[Math.max(0, piece - 1)]!;
    const own = pts[piece] ?? before;
    return [(before.x + own.x) / 2, (before.y + own.y) / 2];
  }
  surface.moveTo(...startOf(from));
  for (let piece = from; piece < to; piece++) {
    surface.quadraticCurveTo(pts[piece]!.x, pts[piece]!.y, ...startOf(piece + 1));
  }
  surface.strokeStyle = color;
  surface.lineWidth = width;
  surface.lineCap = "round";
  surface.lineJoin = "round";
  surface.stroke();
}

/** Holds all that looks different now that the stroke has more than its first `known` points. */
export function areaOfTip({ width, pts }: Stroke, known: number): StageArea {
  const tip = pts.slice(Math.max(0, known - 2));
  const [xs, ys] = [tip.map(({ x }) => x), tip.map(({ y }) => y)];
  const margin = width / 2 + 1;
  const [x, y] = [Math.min(...xs) - margin, Math.min(...ys) - margin];
  return { x, y, width: Math.max(...xs) + margin - x, height: Math.max(...ys) + margin - y };
}
