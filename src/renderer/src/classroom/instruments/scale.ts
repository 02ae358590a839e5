import type { Point } from "../../document/document.ts";
import { type InstrumentEdge, placeOnEdge } from "./edge.ts";

/* The marks of a scale, apart from how they are drawn. */

export interface Tick {
  from: Point;
  to: Point;
  width: number;
}

export interface Numeral {
  value: number;
  /** Its middle. */
  place: Point;
  angle: number;
}

export interface Scale {
  ticks: Tick[];
  numerals: Numeral[];
}

export type TickSize = readonly [length: number, width: number];

/** The ticks of whole centimetres, of half ones and of millimetres. */
export type TickSizes = Record<"cm" | "half" | "mm", TickSize>;

/** How wide a numeral is in the font that it will be drawn in. */
export type NumeralWidth = (value: number) => number;

export const numeralSize = 14;

export const tickSize = (sizes: TickSizes, mm: number): TickSize =>
  sizes[mm % 10 === 0 ? "cm" : mm % 5 === 0 ? "half" : "mm"];

/** From 0 to the last one; a length that misses it only by rounding reaches it. */
export const countTo = (last: number): number[] =>
  Array.from({ length: Math.floor(last + 1e-6) + 1 }, (_, index) => index);

export function edgeTick(edge: InstrumentEdge, gone: number, [length, width]: TickSize, inset = 4): Tick {
  return { from: placeOnEdge(edge, gone, inset), to: placeOnEdge(edge, gone, inset + length), width };
}
