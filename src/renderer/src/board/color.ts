/**
 * Eight-digit colours come in two readings, and both are meant: settings and swatches write the alpha first
 * (`parseColor`), CSS writes it last (`cssToArgb`).
 */

export interface Rgb {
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
/** A highlighter's ink lies over the page at 80/255. */
const highlighterAlpha = 0x50;

function rgbOf(value: number): Rgb {
  return { r: (value >>> 16) & 0xff, g: (value >>> 8) & 0xff, b: value & 0xff };
}

function hex({ r, g, b }: Rgb): string {
  return `#${((1 << 24) | (r << 16) | (g << 8) | b).toString(16).slice(1)}`;
}

/** Reads #rrggbb and #aarrggbb; the alpha is dropped. */
export function parseColor(text: string): Rgb | undefined {
  const digits = /^\s*#(?:[\da-f]{2})?([\da-f]{6})\s*$/i.exec(text)?.[1];
  return digits === undefined ? undefined : rgbOf(Number.parseInt(digits, 16));
}

export function boardTone(color: string): BoardTone {
  const rgb = parseColor(color) ?? defaultBoard;
  const light = 299 * rgb.r + 587 * rgb.g + 114 * rgb.b > 128_000;
  return {
    css: hex(rgb),
    light,
    line: light ? "rgba(0,0,0,0.3137)" : "rgba(255,255,255,0.251)",
    previewLine: light ? "rgba(0,0,0,0.4392)" : "rgba(255,255,255,0.3765)",
  };
}

export function sameColor(one: string, other: string): boolean {
  return boardTone(one).css === boardTone(other).css;
}

/** Mixes #rrggbb toward white by a share of 0 to 1; any other colour text comes back as it is. */
export function mixTowardWhite(color: string, share: number): string {
  if (!/^\s*#[\da-f]{6}\s*$/i.test(color)) return color;
  const rgb = rgbOf(Number.parseInt(color.trim().slice(1), 16));
  const part = Math.min(1, Math.max(0, share));
  const mix = (channel: number) => Math.round(channel + (255 - channel) * part);
  return hex({ r: mix(rgb.r), g: mix(rgb.g), b: mix(rgb.b) });
}

function argb(alpha: number, { r, g, b }: Rgb): number {
  return ((alpha << 24) | (r << 16) | (g << 8) | b) >>> 0;
}

const rgbFunction = /^rgba?\(\s*([\d.]+)\s*,\s*([\d.]+)\s*,\s*([\d.]+)\s*(?:,\s*([\d.]+)\s*)?\)$/i;

/** Reads #rgb, #rgba, #rrggbb, #rrggbbaa, rgb() and rgba() into an unsigned AARRGGBB number. */
export function cssToArgb(color: string): number {
  const text = color.trim();
  if (/^#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.test(text)) {
    const short = text.length < 6;
    const digits = short ? text.slice(1).replace(/./g, "$&$&") : text.slice(1);
    const value = Number.parseInt(digits.padEnd(8, "f"), 16);
    return argb(value & 0xff, rgbOf(value >>> 8));
  }
  const parts = rgbFunction
    .exec(text)
    ?.slice(1)
    .map((part) => (part === undefined ? 1 : Number(part)));
  if (!parts || parts.some(Number.isNaN)) return defaultInk;
  const [r, g, b, alpha] = parts as [number, number, number, number];
  const byte = (value: number) => Math.round(Math.min(255, value));
  return argb(byte(alpha * 255), { r: byte(r), g: byte(g), b: byte(b) });
}

export function argbToCss(value: number): string {
  const alpha = value >>> 24;
  if (alpha === 0xff) return opaqueCss(value);
  const { r, g, b } = rgbOf(value);
  return `rgba(${r},${g},${b},${(alpha / 255).toFixed(3)})`;
}

export function opaqueCss(value: number): string {
  return hex(rgbOf(value));
}

export function highlighterArgb(color: string): number {
  return argb(highlighterAlpha, rgbOf(cssToArgb(color)));
}
