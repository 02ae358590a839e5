import { currentLanguage, htmlLanguage, textFontFamily, writingDirection } from "../language.ts";
import type { PageText } from "./document.ts";
import type { Surface } from "./zoom.ts";

/** Font sizes in px at board scale. */
export const defaultFont = 28;
export const minFont = 20;

/** The look of a text, without its place. */
type TextFont = Pick<PageText, "fontFamily" | "fontSize" | "fontBold">;

/** A font's measures; `lineHeight` is the distance from line to line. */
export interface TextMeasure {
  width(line: string): number;
  lineHeight: number;
}

export type MeasureText = (font: TextFont) => TextMeasure;

/** What a size may lose on its way through other boards. */
const hair = 1e-6;

export const isTooSmall = ({ fontSize }: TextFont): boolean => fontSize < minFont - hair;

export function drawnFontSize({ fontSize }: TextFont): number {
  return Math.max(minFont, fontSize);
}

/** Inner margins on each side. */
export function textPadding(font: TextFont): { x: number; y: number } {
  const scale = drawnFontSize(font) / defaultFont;
  return { x: Math.max(2, 8 * scale), y: Math.max(1, 4 * scale) };
}

/** More than any text of ours names. The browser looks for each for a moment, and a file could list thousands. */
const maxFamilies = 16;

/** The families as CSS takes them. Names come from files too, so quotes that would end one are left out. */
export function fontFamilyCss({ fontFamily }: TextFont): string {
  const names = (fontFamily.trim() || textFontFamily())
    .split(",", maxFamilies)
    .map((name) => name.replace(/["\\]/g, "").trim());
  const wanted = new Set([...names.filter(Boolean), "Segoe UI"]);
  return `${[...wanted].map((name) => `"${name}"`).join(", ")}, sans-serif`;
}

/** Sets the surface to the text's font and direction and measures with it until it is set anew. */
export function useFont(surface: Surface, font: TextFont): TextMeasure {
  const size = drawnFontSize(font);
  surface.font = `${font.fontBold ? 700 : 400} ${size}px ${fontFamilyCss(font)}`;
  // Names the fallback fonts; a surface off screen would keep the language of the moment when it was made.
  surface.lang = htmlLanguage(currentLanguage());
  surface.direction = writingDirection();
  const { actualBoundingBoxAscent, actualBoundingBoxDescent } = surface.measureText("国Mg");
  const inkHeight = actualBoundingBoxAscent + actualBoundingBoxDescent;
  return {
    width: (line) => surface.measureText(line).width,
    lineHeight: inkHeight > 1 ? inkHeight : size,
  };
}

let measuring: Surface | null | undefined;

function measuringSurface(): Surface | null {
  if (measuring === undefined) {
    measuring = typeof OffscreenCanvas === "undefined" ? null : new OffscreenCanvas(1, 1).getContext("2d");
  }
  return measuring;
}

/** Outside a page nothing can be measured: every line counts as one of the font's size. */
export const measureText: MeasureText = (font) => {
  const surface = measuringSurface();
  return surface ? useFont(surface, font) : { width: () => 0, lineHeight: drawnFontSize(font) };
};

/** How much lower a canvas draws a line, from its top, than a text field of the same line height sets it. */
export function fieldShift(font: TextFont): number {
  const surface = measuringSurface();
  if (!surface) return 0;
  const { lineHeight } = useFont(surface, font);
  surface.textBaseline = "top";
  const { fontBoundingBoxAscent, fontBoundingBoxDescent } = surface.measureText("国Mg");
  return (fontBoundingBoxDescent - fontBoundingBoxAscent - lineHeight) / 2;
}

export function normalizeLineEnds(value: string): string {
  return value.replace(/\r\n?/g, "\n");
}

export const hardLines = (value: string): string[] => normalizeLineEnds(value).split("\n");

const characters = new Intl.Segmenter(undefined, { granularity: "grapheme" });

/** The first index from `low` on that passes, else `high`. A test takes long, so most are made near the guess. */
function firstPassing(low: number, high: number, guess: number, passes: (index: number) => boolean): number {
  let [from, to] = [low, high];
  const ask = (index: number): boolean => {
    const passed = passes(index);
    if (passed) to = index;
    else from = index + 1;
    return passed;
  };
  if (from === to) return to;
  const below = ask(Math.min(guess, high - 1));
  for (let step = 2; from < to; step *= 2) {
    if (ask(below ? Math.max(from, to - step) : Math.min(to - 1, from + step)) !== below) break;
  }
  while (from < to) ask((from + to) >> 1);
  return to;
}

/** Breaks after blanks, and inside a word only when it is wider than the line on its own. */
function wrapLine({ width }: TextMeasure, line: string, maxWidth: number): string[] {
  const letters = Array.from(characters.segment(line), ({ segment }) => segment);
  const between = (from: number, to: number) => letters.slice(from, to).join("");
  const lines: string[] = [];
  let start = 0;
  let usual = 16;
  while (start < letters.length) {
    const over = firstPassing(
      start + 1,
      letters.length,
      start + usual,
      (last) => width(between(start, last + 1)) > maxWidth + hair,
    );
    if (over === letters.length) return [...lines, between(start, over)];
    usual = over - start;
    const blank = letters.slice(start, over + 1).lastIndexOf(" ");
    const breakAt = blank < 0 ? over : start + blank + 1;
    lines.push(between(start, breakAt).trimEnd());
    start = breakAt;
    while (letters[start] === " ") start++;
  }
  return lines.length > 0 ? lines : [""];
}

export function wrapText(measure: TextMeasure, value: string, maxWidth: number): string[] {
  return hardLines(value).flatMap((line) => wrapLine(measure, line, Math.max(1, maxWidth)));
}

/** Letters of scripts that run from the right, and the digits of formulas that do; their commas stand in others, too. */
const fromRight = /(?=[\p{L}\p{N}])[\p{scx=Arabic}\p{scx=Hebrew}]/u;
/** Behind one the numbers would run from the right: 5 + ؟ = 7 would become 5 + 7 = ؟. */
const arabicSign = /(?=[\p{P}\p{S}])\p{scx=Arabic}/gu;
const wordsOrFormula = /[\p{L}=]/u;
/** Its columns lie as those of its heading. */
const tableRow = /^\| .* \|$/;
/** The indent, and a bullet, a number or an Arabic letter. */
const lineHead = /^\s*(?:(?:[-–*•▪☐☑✓✔✗✘]|(?:\p{Nd}+|\p{scx=Arabic}\u0640?)[.)])\s+)?/u;

/**
 * The pieces that a line was broken into, as they are drawn. In Arabic a canvas would take a minus or a bracket at the
 * end of a formula to its other end, so invisible marks make it read from the left. The head stays where that of an
 * Arabic line is.
 */
export function inReadingOrder(line: string, pieces: string[]): string[] {
  const headLength = lineHead.exec(line)?.[0].length ?? 0;
  const words = line.slice(headLength);
  const readsFromLeft = wordsOrFormula.test(words) && !fromRight.test(words) && !tableRow.test(line);
  if (writingDirection() === "ltr" || !readsFromLeft) return pieces;
  return pieces.map((piece, index) => {
    const start = index === 0 ? headLength : 0;
    const shown = piece.slice(start).replace(arabicSign, "$&\u200e");
    return piece.slice(0, start) + shown.replace(/^.*\S/, "\u2066$&\u2069");
  });
}
