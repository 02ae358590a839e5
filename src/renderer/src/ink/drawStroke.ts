import { cssToArgb, opaqueCss } from "../board/color.ts";
import type { Stroke, StrokePoint } from "../board/document.ts";
import type { Surface } from "../board/zoom.ts";
import { drawGlassGroove } from "./glass.ts";
import { nibsAlong, traceOutline } from "./outline.ts";
import { highlighterOpacity, type InkWidth, paintedInkWidth } from "./width.ts";

/** Fills the points' outline once, so that ink is even where it crosses itself. */
export function fillPoints(
  surface: Surface,
  stroke: Stroke,
  points: readonly StrokePoint[],
  color: string,
  widthAt: InkWidth,
): void {
  surface.fillStyle = color;
  surface.beginPath();
  traceOutline(surface, nibsAlong(stroke, points, widthAt));
  surface.fill();
}

/** A stroke of the meeting pen is flat while it is written and shows its groove once it is finished. */
export function drawStroke(
  surface: Surface,
  stroke: Stroke,
  color = stroke.color,
  widthAt: InkWidth = paintedInkWidth,
): void {
  fillPoints(surface, stroke, stroke.points, color, widthAt);
  if (stroke.glass && !stroke.flat) drawGlassGroove(surface, stroke, color, widthAt);
}

/** Files and phones may give a colour that is translucent already. */
export function opaqueInk(color: string): string {
  return /^rgba?\(/i.test(color) ? opaqueCss(cssToArgb(color)) : color;
}

/** One highlighter stroke is even where it crosses itself; over another one it is darker. */
export function drawHighlighter(surface: Surface, stroke: Stroke, widthAt: InkWidth = paintedInkWidth): void {
  surface.globalAlpha = highlighterOpacity;
  drawStroke(surface, stroke, opaqueInk(stroke.color), widthAt);
  surface.globalAlpha = 1;
}
