// The boxes of a diagram and the room that words take. Nobody knows the reader's fonts, so widths are taken a little too
// large. Lengths are in EMU.

import { clamp } from "../../../../shared/clamp.ts";

const emuPerPoint = 12_700;

interface ShapeMetrics {
  /** The word processor's name for the outline. */
  preset: string;
  w: number;
  h: number;
  /** The part of each side that the outline leaves to the words. */
  room: [number, number];
  /** Left, top, right and bottom. */
  insets: [number, number, number, number];
  /** A text of this length takes the smaller font. */
  smallFrom: number;
}

const rect: ShapeMetrics = {
  preset: "roundRect",
  w: 1_005_840,
  h: 731_520,
  room: [0.93, 0.9],
  insets: [38_100, 25_400, 38_100, 25_400],
  smallFrom: 4,
};
const shapes = new Map<string, ShapeMetrics>([
  [
    "triangle",
    {
      preset: "triangle",
      w: 1_188_720,
      h: 1_097_280,
      room: [0.5, 0.5],
      insets: [50_800, 152_400, 50_800, 38_100],
      smallFrom: 2,
    },
  ],
  [
    "circle",
    {
      preset: "ellipse",
      w: 914_400,
      h: 914_400,
      room: [0.7, 0.7],
      insets: [50_800, 50_800, 50_800, 50_800],
      smallFrom: 3,
    },
  ],
  [
    "diamond",
    {
      preset: "diamond",
      w: 914_400,
      h: 914_400,
      room: [0.5, 0.5],
      insets: [76_200, 76_200, 76_200, 76_200],
      smallFrom: 2,
    },
  ],
]);

export const nodeShapeMetrics = (shape: string): ShapeMetrics => shapes.get(shape) ?? rect;

export const nodePoints = (text: string, shape: string): number =>
  text.length >= nodeShapeMetrics(shape).smallFrom ? 10 : 12;
export const labelPoints = 10;

const wide = String.raw`\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\u3000-\u303f\uff00-\uff60\p{Extended_Pictographic}`;
const isWide = new RegExp(`[${wide}]`, "u");
/** A line may end after each: a wide character, a word, blanks. */
const pieces = new RegExp(String.raw`[${wide}]|\s+|[^\s${wide}]+`, "gu");

interface Size {
  w: number;
  h: number;
}

/** The size of a text in lines of this length. It is wider if a word has to be broken. */
function wrapped(text: string, points: number, longest: number): Size {
  const em = points * emuPerPoint;
  let [w, line, lines] = [0, 0, 1];
  for (const [piece] of text.matchAll(pieces)) {
    const length = em * [...piece].reduce((ems, one) => ems + (isWide.test(one) ? 1 : 0.6), 0);
    const isBlank = piece.trim() === "";
    if (line > 0 && line + length > longest && !isBlank) {
      lines += 1;
      line = 0;
    }
    line += length;
    if (isBlank) continue;
    w = Math.max(w, line);
    lines += Math.floor(length / longest);
  }
  return { w, h: 1.3 * em * lines };
}

/** The shape's own size, or what it grows to for a longer text: first wider, then higher. */
export function nodeSize(text: string, shape: string): Size {
  const { w, h, room, insets } = nodeShapeMetrics(shape);
  const [left, top, right, bottom] = insets;
  const points = nodePoints(text, shape);
  for (let scale = 1; ; scale += 0.25) {
    const inside = w * scale * room[0] - left - right;
    const words = wrapped(text, points, inside);
    const needed = (words.h + top + bottom) / room[1];
    // A single word may be as long as an address.
    if ((words.w <= inside && needed <= h * scale) || scale >= 3)
      return { w: w * scale, h: Math.max(h, needed) };
  }
}

const longestLabel = 1_463_040;
const labelMinW = 320_040;
const labelH = 274_320;

export function labelSize(text: string): Size {
  const { w, h } = wrapped(text, labelPoints, longestLabel);
  return { w: clamp(w, labelMinW, longestLabel), h: Math.max(labelH, h) };
}
