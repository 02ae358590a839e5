import {
  argb,
  argbToCss,
  argbToOpaqueCss,
  asHighlighter,
  parseFunctionalArgb,
  parseHexArgb,
} from "../../../shared/argb.ts";
import { clamp } from "../../../shared/clamp.ts";

/**
 * Eight-digit colours come in two readings, and both are meant: settings and swatches write the alpha first
 * (`parseColor`), CSS writes it last (`cssToArgb`).
 */

interface Rgb {
  r: number;
  g: number;
  b: number;
}

/** A board colour with the grid lines that show on it. */
export interface BoardTone {
  css: string;
  light: boolean;
  line: string;
  /** The line colour on swatches. */
  previewLine: string;
}

const defaultBoard: Rgb = { r: 27, g: 58, b: 45 };
const defaultInk = 0xff1a1a1a;

function rgbOf(color: number): Rgb {
  return { r: (color >>> 16) & 255, g: (color >>> 8) & 255, b: color & 255 };
}

/** Reads #rrggbb and #aarrggbb; the alpha is dropped. */
export function parseColor(text: string): Rgb | undefined {
  const color = parseHexArgb(text);
  return color === null ? undefined : rgbOf(color);
}

export function boardTone(color: string): BoardTone {
  const { r, g, b } = parseColor(color) ?? defaultBoard;
  const light = 299 * r + 587 * g + 114 * b > 128_000;
  return {
    css: argbToOpaqueCss(argb(255, r, g, b)),
    light,
    line: light ? "rgba(0,0,0,0.3137)" : "rgba(255,255,255,0.251)",
    previewLine: light ? "rgba(0,0,0,0.4392)" : "rgba(255,255,255,0.3765)",
  };
}

/** What shows on the page. Slides are mostly dark on white. */
export function newTextColor(page: { backgroundImage?: string | undefined }, boardColor: string): string {
  return page.backgroundImage !== undefined || boardTone(boardColor).light ? "#212121" : "#ffffff";
}

export function sameColor(one: string, other: string): boolean {
  return boardTone(one).css === boardTone(other).css;
}

/** Mixes #rrggbb toward white by a share of 0 to 1; any other colour text comes back as it is. */
export function mixTowardWhite(color: string, share: number): string {
  const rgb = color.trim().length === 7 ? parseColor(color) : undefined;
  if (!rgb) return color;
  const part = clamp(share, 0, 1);
  const mix = (channel: number) => channel + (255 - channel) * part;
  return argbToOpaqueCss(argb(255, mix(rgb.r), mix(rgb.g), mix(rgb.b)));
}

/** Reads #rgb, #rgba, #rrggbb, #rrggbbaa, rgb() and rgba() into an unsigned AARRGGBB number. */
export function cssToArgb(color: string): number {
  const text = color.trim();
  if (!/^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.test(text))
    return parseFunctionalArgb(text) ?? defaultInk;
  const digits = text.length < 6 ? text.slice(1).replace(/./g, "$&$&") : text.slice(1);
  const rgba = Number.parseInt(digits.padEnd(8, "f"), 16);
  return ((rgba << 24) | (rgba >>> 8)) >>> 0;
}

/** The number that files keep for a highlighter's colour. */
export function highlighterArgb(color: string): number {
  return asHighlighter(cssToArgb(color));
}

export { argbToCss, argbToOpaqueCss as opaqueCss };
