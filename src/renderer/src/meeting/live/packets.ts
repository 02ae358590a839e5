import type { StrokePacket, StylePacket } from "../../../../shared/phone.ts";
import type { Size } from "../../../../shared/size.ts";
import type { Stroke } from "../../document/document.ts";
import { inkWidth } from "../../ink/width.ts";
import { meetingPaper } from "../paper.ts";

/** Viewers know one form of a colour. */
const wireColor = (color: string) => (/^#[\da-f]{6}$/i.test(color) ? color.toUpperCase() : "#000000");

export function stylePacket(pen: string, { width, height }: Size): StylePacket {
  return { t: "style", canvasBg: wireColor(meetingPaper), pen: wireColor(pen), ar: width / height };
}

/** Relays may hang up at a message of more than 32 KB, and a point takes up to 50 bytes. */
const mostPoints = 500;

/** Where the lines begin in which a stroke is sent: each where the one before it ends. */
export function* lineStarts({ points }: Stroke): Generator<number> {
  yield 0;
  for (let start = mostPoints - 1; start < points.length - 1; start += mostPoints - 1) yield start;
}

/** A line of one width, in shares of the paper. None for what leaves no ink. */
export function strokePacket(
  stroke: Stroke,
  start: number,
  { width, height }: Size,
): StrokePacket | undefined {
  const { points, baseWidth = 0 } = stroke;
  if (stroke.kind === "laser" || !points[0]) return undefined;
  return {
    t: "stroke",
    c: wireColor(stroke.color),
    wN: (baseWidth > 0 ? baseWidth : inkWidth(stroke, points[0])) / Math.min(width, height),
    p: points.slice(start, start + mostPoints).map(({ x, y }) => [x / width, y / height]),
  };
}
