// The draw test's strokes and the two bitmaps that each frame is copied from.

import { state } from "../core/state.ts";
import type { StageArea, StagePoint, StageSize } from "../stage/stage.ts";
import { areaOfTip, paintGrid, paintStroke, type Stroke } from "./strokes.ts";

interface LiveStroke extends Stroke {
  /** This many of its pieces are on the ink already. */
  settled: number;
}

/** A frame paints no more of a live stroke than this, so it costs the same however long a finger stays down. */
const maxLivePieces = 32;

const createSurface = (alpha: boolean) => document.createElement("canvas").getContext("2d", { alpha })!;

export function createSheet() {
  const grid = createSurface(false);
  const ink = createSurface(true);
  const live = new Map<number, LiveStroke>();
  let strokes: Stroke[] = [];
  /** The strokes that have grown since `takeChanges`, each with the number of points it had then. */
  const grown = new Map<Stroke, number>();
  /** What the bitmaps were made for. */
  let laidOut = "";

  function layOut({ width, height }: HTMLCanvasElement, size: StageSize): void {
    const { gridOn, grid: cell } = state.draw;
    const wanted = [width, height, devicePixelRatio, gridOn, cell].join();
    if (wanted === laidOut) return;
    laidOut = wanted;
    for (const surface of [grid, ink]) Object.assign(surface.canvas, { width, height });
    grid.fillStyle = "#ffffff";
    grid.fillRect(0, 0, width, height);
    for (const surface of [grid, ink]) surface.scale(devicePixelRatio, devicePixelRatio);
    if (gridOn) paintGrid(grid, size, cell);
    for (const stroke of strokes) paintStroke(ink, stroke);
    for (const stroke of live.values()) stroke.settled = 0;
  }

  function extend(id: number, point: StagePoint): void {
    const stroke = live.get(id);
    const last = stroke?.pts.at(-1);
    if (!stroke || (last?.x === point.x && last.y === point.y)) return;
    if (!grown.has(stroke)) grown.set(stroke, stroke.pts.length);
    stroke.pts.push(point);
  }

  return {
    extend,
    isDrawing: (id: number) => live.has(id),

    begin(id: number, point: StagePoint): void {
      live.set(id, { color: state.draw.color, width: state.draw.width, pts: [], settled: 0 });
      extend(id, point);
    },

    end(id: number): void {
      const stroke = live.get(id);
      if (!stroke) return;
      live.delete(id);
      strokes.push(stroke);
      paintStroke(ink, stroke, stroke.settled);
    },

    /** Where the picture has changed since the last call. */
    takeChanges(): StageArea[] {
      const areas = [...grown].map(([stroke, known]) => areaOfTip(stroke, known));
      grown.clear();
      return areas;
    },

    clear(): void {
      live.clear();
      strokes = [];
      laidOut = "";
    },

    /** The surface is scaled to CSS pixels. */
    paint(surface: CanvasRenderingContext2D, size: StageSize): void {
      layOut(surface.canvas, size);
      for (const stroke of live.values()) {
        // The last piece changes with the next point.
        const fixed = stroke.pts.length - 1;
        if (fixed - stroke.settled < maxLivePieces) continue;
        paintStroke(ink, stroke, stroke.settled, fixed);
        stroke.settled = fixed;
      }
      surface.save();
      surface.resetTransform();
      surface.drawImage(grid.canvas, 0, 0);
      surface.drawImage(ink.canvas, 0, 0);
      surface.restore();
      for (const stroke of live.values()) paintStroke(surface, stroke, stroke.settled);
    },
  };
}
