import { cssToArgb, opaqueCss } from "../document/color.ts";
import type { Stroke } from "../document/document.ts";
import type { Bounds } from "../document/rotatedBox.ts";
import type { Surface } from "../document/zoom.ts";
import { drawGlassGroove } from "./glass.ts";
import { nibsAlong, traceOutline } from "./outline.ts";
import { highlighterOpacity, type InkWidth, inkWidth, paintedInkWidth } from "./width.ts";

/**
 * Fills the stroke's outline once, so that ink is even where it crosses itself. A stroke of the meeting pen is flat
 * while it is written and shows its groove once it is finished.
 */
export function drawStroke(
  surface: Surface,
  stroke: Stroke,
  color = stroke.color,
  widthAt: InkWidth = paintedInkWidth,
  places?: readonly Bounds[],
): void {
  surface.fillStyle = color;
  surface.beginPath();
  traceOutline(surface, nibsAlong(stroke, widthAt));
  surface.fill();
  if (stroke.glass && !stroke.flat) drawGlassGroove(surface, stroke, color, widthAt, places);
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

/** Pen or highlighter at its own width, for surfaces that the board's zoom doesn't reach. */
export function drawUnzoomed(surface: Surface, stroke: Stroke): void {
  if (stroke.kind === "highlighter") drawHighlighter(surface, stroke, inkWidth);
  else drawStroke(surface, stroke, stroke.color, inkWidth);
}
