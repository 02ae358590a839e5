import type { ContactsPacket, StrokePacket, StylePacket } from "../../shared/phone.ts";
import { drawLine, type Point } from "../page.ts";
import { onPaper, type Paper, positive, reference } from "./paper.ts";

interface Sheet {
  surface: CanvasRenderingContext2D;
  paper: Paper;
  style: StylePacket | undefined;
}

/** The contacts that are down, by board and id: where each was last, and the largest size it has had. */
export type Contacts = Map<string, { at: Point; largest: number }>;

export const eraserThreshold = (style: StylePacket | undefined): number => positive(style?.eTh) ?? 200;

export function drawStroke({ surface, paper, style }: Sheet, { c, wN, p }: StrokePacket): void {
  const points = (p ?? []).map(([x, y]) => onPaper(paper, x, y));
  const [first] = points;
  if (!first) return;
  // A line of no length isn't drawn.
  if (points.every(({ x, y }) => x === first.x && y === first.y))
    points.push({ x: first.x + 0.01, y: first.y });
  drawLine(
    surface,
    points,
    c || style?.pen || "#2A2E32",
    Math.max(1, (positive(wN) ?? 0.004) * reference(paper)),
  );
}

/** Draws and erases as far as the contacts have moved, and answers where an eraser is down. */
export function drawContacts(sheet: Sheet, contacts: Contacts, packet: ContactsPacket): Point | undefined {
  const { surface, paper, style } = sheet;
  const threshold = eraserThreshold(style);
  const color = packet.c || packet.pen || style?.pen || "#e00000";

  function segment(from: Point, to: Point, size: number): void {
    if (from.x === to.x && from.y === to.y) return;
    if (size < threshold) {
      drawLine(
        surface,
        [from, to],
        color,
        Math.max(1, 0.0035 * reference(paper)) * Math.min(4, 1 + size / 800),
      );
      return;
    }
    surface.globalCompositeOperation = "destination-out";
    drawLine(surface, [from, to], "#000000", 0.014 * reference(paper) * Math.min(3.2, size / threshold));
    surface.globalCompositeOperation = "source-over";
  }

  let eraser: Point | undefined;
  for (const [id, pressed, x, y, width, height] of packet.pts ?? []) {
    const key = `${packet.d}:${id}`;
    const at = onPaper(paper, x, y);
    const size = Math.max(Math.trunc(width) || 0, Math.trunc(height) || 0);
    const before = contacts.get(key);
    const largest = Math.max(size, before?.largest ?? 0);
    // A contact shrinks as it lifts, and an eraser must not end in a line.
    if (before) segment(before.at, at, pressed ? size : largest);
    if (pressed) contacts.set(key, { at, largest });
    else contacts.delete(key);
    if (pressed && size >= threshold) eraser = at;
  }
  return eraser;
}
