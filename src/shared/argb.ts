import { clamp } from "./clamp.ts";

/** Colours as unsigned 32-bit numbers, alpha in the top byte. */

const byte = (value: number) => clamp(Math.round(value), 0, 255);

export const argb = (alpha: number, red: number, green: number, blue: number): number =>
  ((byte(alpha) << 24) | (byte(red) << 16) | (byte(green) << 8) | byte(blue)) >>> 0;

/** Reads "#rrggbb" and "#aarrggbb". */
export function parseHexArgb(color: string): number | null {
  const digits = /^#((?:[\da-f]{2})?[\da-f]{6})$/i.exec(color.trim())?.[1];
  if (!digits) return null;
  return Number.parseInt(digits.padStart(8, "f"), 16);
}

const number = String.raw`\s*(\d+(?:\.\d+)?|\.\d+)\s*`;
const functional = new RegExp(String.raw`^rgba?\(${number},${number},${number}(?:,${number})?\)$`, "i");

/** Reads "rgb(r, g, b)" and "rgba(r, g, b, a)". */
export function parseFunctionalArgb(color: string): number | null {
  const match = functional.exec(color.trim());
  if (!match) return null;
  const [, red, green, blue, alpha = "1"] = match;
  return argb(Number(alpha) * 255, Number(red), Number(green), Number(blue));
}

/** "#rrggbb", whatever the alpha. */
export const argbToOpaqueCss = (color: number): string =>
  `#${(color & 0xffffff).toString(16).padStart(6, "0")}`;

/** "#rrggbb" for an opaque colour, else "rgba(r,g,b,a)". */
export function argbToCss(color: number): string {
  const alpha = color >>> 24;
  if (alpha === 255) return argbToOpaqueCss(color);
  const channels = [(color >>> 16) & 255, (color >>> 8) & 255, color & 255];
  return `rgba(${channels.join(",")},${(alpha / 255).toFixed(3)})`;
}

/** A highlighter's ink lies over the page at 80/255, and files and settings keep its colour so. */
export const asHighlighter = (color: number): number => (0x50000000 | (color & 0xffffff)) >>> 0;
