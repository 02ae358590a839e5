import { argbToOpaqueCss, asHighlighter, parseFunctionalArgb, parseHexArgb } from "../../shared/argb.ts";
import { clamp } from "../../shared/clamp.ts";

/** Pens come in three widths. */
export const snapPenWidth = (width: number): number => (width >= 5 ? 6 : width >= 3 ? 4 : 2);

export const snapHighlighterWidth = (width: number): number => (width >= 18 ? 20 : width >= 14 ? 16 : 12);

export const clampRadius = (radius: number): number => clamp(radius, 10, 120);

export const clampInt = (value: number, min: number, max: number): number =>
  clamp(Math.round(value), min, max);

/** A page's colour; hexadecimal ones carry their alpha first. */
export const parseCss = (color: string): number | null => parseHexArgb(color) ?? parseFunctionalArgb(color);

export const argbToHex = (color: number): string => `#${color.toString(16).padStart(8, "0").toUpperCase()}`;

/** Highlighters are stored with the one opacity they are painted with. */
export const highlighterHex = (color: string): string =>
  argbToHex(asHighlighter(parseCss(color) ?? 0xfdd835));

/** "#rrggbb" of a stored colour. */
export const opaqueCss = (stored: string, standard: string): string => {
  const color = parseHexArgb(stored);
  return color === null ? standard : argbToOpaqueCss(color);
};
