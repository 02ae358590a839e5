import { clamp } from "../../../shared/clamp.ts";
import type { Stroke, StrokePoint } from "../document/document.ts";
import { boardZoomScale } from "../document/zoom.ts";

/** Gives the width in dip of a stroke at one of its points. */
export type InkWidth = (stroke: Stroke, point: StrokePoint) => number;

/** A highlighter stroke is laid over the page once, with this opacity. */
export const highlighterOpacity = 80 / 255;
/** Diameter in dip of the meeting pen on the reference canvas. */
const meetingPenBase = 3;
const referenceWidth = 1920;
const referenceHeight = 1080;
/** Width in dip for each unit of half the pen's level at full pressure. */
const penWidthFactor = 4.8;

/** The width that files, thumbnails and exports take. */
export const inkWidth: InkWidth = (stroke, { pressure, width = 0 }) => {
  if (width > 0) return width;
  if (stroke.kind === "highlighter") return highlighterWidth(stroke.size);
  const { baseWidth = 0 } = stroke;
  return baseWidth > 0 ? baseWidth * clampPressure(pressure) * 2 : penWidth(stroke.size, pressure);
};

/** The width on the board and for its erasers: ink looks as thick on a zoomed board as on a plain one. */
export const paintedInkWidth: InkWidth = (stroke, point) => inkWidth(stroke, point) / boardZoomScale();

const clampPressure = (pressure: number) => clamp(pressure, 0, 1);

export const penLevel = (size: number): number => (size === 4 || size === 6 ? size : 2);

/** The width that a pen of this level writes. */
export function penWidth(size: number, pressure: number): number {
  return (penLevel(size) / 2) * penWidthFactor * clampPressure(pressure);
}

function highlighterWidth(size: number): number {
  if (!Number.isFinite(size) || size < 14) return 12;
  return size < 18 ? 16 : 20;
}

/** How much larger ink is on this canvas than on the reference canvas. */
export function meetingLayoutScale(width: number, height: number): number {
  if (width < 1 || height < 1) return 1;
  return clamp(Math.sqrt((width / referenceWidth) * (height / referenceHeight)), 0.5, 3);
}

export function meetingPenWidth(width: number, height: number): number {
  return meetingPenBase * meetingLayoutScale(width, height);
}
