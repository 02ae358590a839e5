import { clamp } from "../../../../shared/clamp.ts";
import { compressCanvas } from "../../document/compressCanvas.ts";
import type { Stroke } from "../../document/document.ts";
import type { Bounds } from "../../document/rotatedBox.ts";
import { drawHighlighter, drawStroke } from "../../ink/drawStroke.ts";
import { inkWidth } from "../../ink/width.ts";
import { meetingPaper } from "../paper.ts";
import { cropPixels, pageBounds, signatureGroups, tighten } from "./inkAreas.ts";

/** The least and the most pixels of a picture's long side. */
type Sides = readonly [number, number];

const pageSides: Sides = [1400, 2400];
const signatureSides: Sides = [600, 1200];
const white = "#ffffff";

function renderStrokes(strokes: readonly Stroke[], sides: Sides, background: string): OffscreenCanvas {
  const { x, y, w, h } = pageBounds(strokes);
  const long = Math.max(w, h);
  const target = clamp(long, ...sides);
  const pixels = (length: number) => Math.ceil((length / long) * target);
  const canvas = new OffscreenCanvas(pixels(w), pixels(h));
  const surface = canvas.getContext("2d")!;
  surface.fillStyle = background;
  surface.fillRect(0, 0, canvas.width, canvas.height);
  surface.scale(target / long, target / long);
  surface.translate(-x, -y);
  const highlights = strokes.filter(({ kind }) => kind === "highlighter");
  for (const color of new Set(highlights.map((stroke) => stroke.color)))
    for (const stroke of highlights) if (stroke.color === color) drawHighlighter(surface, stroke, inkWidth);
  for (const stroke of strokes)
    if (stroke.kind !== "highlighter") drawStroke(surface, stroke, stroke.color, inkWidth);
  return canvas;
}

/** Null when memory doesn't suffice for it. */
async function pngOf(draw: () => OffscreenCanvas | undefined): Promise<Uint8Array<ArrayBuffer> | null> {
  try {
    const canvas = draw();
    return canvas ? await (await compressCanvas(canvas)).bytes() : null;
  } catch {
    return null;
  }
}

export const pagePng = (strokes: readonly Stroke[]) => pngOf(() => renderStrokes(strokes, pageSides, white));

export async function signaturePngs(strokes: readonly Stroke[]): Promise<Uint8Array[]> {
  const pngs = signatureGroups(strokes).map((group) =>
    pngOf(() => renderStrokes(group, signatureSides, white)),
  );
  return (await Promise.all(pngs)).filter((png) => png !== null);
}

function cropBitmap(plate: OffscreenCanvas | ImageBitmap, box: Bounds): OffscreenCanvas | undefined {
  const part = cropPixels(box, plate);
  if (!part) return undefined;
  const canvas = new OffscreenCanvas(part.w, part.h);
  canvas.getContext("2d")!.drawImage(plate, -part.x, -part.y);
  return canvas;
}

/** One picture or null for each hint, on the meeting's paper; from the page's white picture if that can't be drawn. */
export async function cropSketches(
  strokes: readonly Stroke[],
  hints: readonly Bounds[],
  whitePng: Uint8Array<ArrayBuffer>,
): Promise<(Uint8Array | null)[]> {
  if (hints.length === 0) return [];
  let plate: OffscreenCanvas | ImageBitmap;
  try {
    plate = renderStrokes(strokes, pageSides, meetingPaper);
  } catch {
    plate = await createImageBitmap(new Blob([whitePng]));
  }
  const pngs: (Uint8Array | null)[] = [];
  for (const box of tighten(strokes, pageBounds(strokes), hints, plate))
    pngs.push(await pngOf(() => cropBitmap(plate, box)));
  return pngs;
}
