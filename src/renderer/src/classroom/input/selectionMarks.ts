/*
 * Paints the selection's marks onto a canvas: the dashed lasso path, and the frame with its corner
 * handles and optional rotation handle. Both outlines go through one line helper that leaves the
 * canvas with a width of 1 and no dashes, and the handles' rims are stroked with that state.
 */
import type { Point } from "../../document/document.ts";
import { iconPath } from "../../ui/icons.ts";
import type { Frame } from "./selectionFrame.ts";

const lineColor = "#0078d4";
const gapColor = "rgb(255 255 255 / 70%)";
const handleColor = "#fff";
/** Radii in dip. */
const cornerHandle = 6;
const rotationHandle = 10;
const glyphScale = 0.6;

export function drawLasso(surface: CanvasRenderingContext2D, points: readonly Point[]): void {
  drawLine(surface, points, [4, 2]);
}

export function drawFrame(surface: CanvasRenderingContext2D, { corners, rotation }: Frame): void {
  const { tl, tr, br, bl } = corners;
  drawLine(surface, [tl, tr, br, bl, tl], [3, 3]);
  if (rotation) {
    const { top, handle } = rotation;
    drawLine(surface, [top, handle], []);
    drawDisc(surface, handle, rotationHandle);
    surface.save();
    // Shifts by 6 dip, the scaled radius, before scaling; after it, the shift itself would shrink
    // too.
    surface.translate(handle.x - rotationHandle * glyphScale, handle.y - rotationHandle * glyphScale);
    surface.scale(glyphScale, glyphScale);
    surface.fillStyle = lineColor;
    surface.fill(new Path2D(iconPath("rotateClockwise")));
    surface.restore();
  }
  // Drawn last, so that the discs cover the frame's corners.
  for (const corner of [tl, tr, br, bl]) drawDisc(surface, corner, cornerHandle);
}

function drawLine(surface: CanvasRenderingContext2D, points: readonly Point[], dash: number[]): void {
  const path = new Path2D();
  // On an empty path the first `lineTo` merely sets the starting point, so no `moveTo` is needed.
  for (const { x, y } of points) path.lineTo(x, y);
  surface.lineWidth = 1;
  // The gaps are light, so that the line shows on dark boards too.
  surface.strokeStyle = gapColor;
  surface.stroke(path);
  surface.strokeStyle = lineColor;
  surface.setLineDash(dash);
  surface.stroke(path);
  // Without this, the next solid underlay and the rims of the discs would come out dashed.
  surface.setLineDash([]);
}

function drawDisc(surface: CanvasRenderingContext2D, { x, y }: Point, radius: number): void {
  surface.beginPath();
  surface.arc(x, y, radius, 0, 2 * Math.PI);
  surface.fillStyle = handleColor;
  surface.fill();
  surface.strokeStyle = lineColor;
  surface.stroke();
}
