import { clamp } from "../../../shared/clamp.ts";
import type { Size } from "../../../shared/size.ts";
import { currentLanguage, text, textFontFamily, writingDirection } from "../language.ts";
import { newTextColor } from "./color.ts";
import type { BoardPage, PageText, Point } from "./document.ts";
import { zAbove } from "./pages.ts";
import {
  boxCorners,
  type Corner,
  cornerFreeSize,
  isVisibleBox,
  radians,
  scaleBox,
  sizeFromAnchor,
} from "./rotatedBox.ts";
import { shownSize, shownText, writtenSize } from "./shownText.ts";
import {
  defaultFont,
  drawnFontSize,
  hardLines,
  inReadingOrder,
  type MeasureText,
  measureText,
  minFont,
  normalizeLineEnds,
  type TextMeasure,
  textPadding,
  useFont,
  wrapText,
} from "./textLayout.ts";
import type { Surface } from "./zoom.ts";

const maxFont = 200;
/** What another board may bring a font down to; it is drawn larger. */
const leastStored = 8;
const minWidth = 40;
const minHeight = 18;
/** Bounds of one scaling gesture. */
const minScale = 0.05;
const maxScale = 50;
/** Smaller changes of a side are left alone, so that a box measured again does not creep. */
const sameSide = 0.5;

/**
 * The smallest scale that keeps every text at its least width, height and font; 0 for none. Texts from other files
 * may be below those already: they stay as they are and do not jump up.
 */
function textMinScale(items: readonly PageText[]): number {
  const share = (least: number, side: number) => Math.min(1, least / Math.max(0.01, side));
  return items.reduce(
    (scale, { width, height, fontSize }) =>
      Math.max(scale, share(minWidth, width), share(minHeight, height), share(minFont, fontSize)),
    0,
  );
}

/** The texts anew, scaled about the anchor from what they were when the gesture began. */
export function scaleTexts(start: readonly PageText[], scale: number, anchor: Point): PageText[] {
  const written = start.map(writtenSize);
  const factor = clamp(scale, textMinScale(written), maxScale);
  return written.map((item, index) => {
    const fontSize = Math.max(minFont, drawnFontSize(item) * factor);
    return shownSize({ ...scaleBox(item, factor, anchor), fontSize }, start[index]!.scale);
  });
}

/**
 * A new text on this page, above the others, in a colour that shows. It is as large as on every other page, unless it
 * would be too small on the board that the page was written on. There it takes no more room than here, either way, so
 * that it doesn't run into its neighbours.
 */
export function newText(
  page: BoardPage,
  boardColor: string,
  value: string,
  { width, height }: Size,
  center: Point = { x: 0, y: 0 },
): PageText {
  const { x, y } = page.fit?.stretch ?? { x: 1, y: 1 };
  const most = Math.max(x, y);
  const scale = Math.max(1 / most, minFont / defaultFont);
  const written: PageText = {
    id: crypto.randomUUID(),
    text: value,
    centerX: center.x,
    centerY: center.y,
    width: width * scale,
    height: height * scale,
    angleDegrees: 0,
    zIndex: zAbove(page.texts),
    aboveInk: false,
    fontFamily: textFontFamily(),
    fontSize: defaultFont * scale,
    fontBold: false,
    color: newTextColor(page, boardColor),
  };
  return shownSize(written, page.fit && most);
}

/** A new text that came from elsewhere. One that would fill its room from top to bottom is about as wide as that. */
export function arrivedText(
  page: BoardPage,
  boardColor: string,
  value: string,
  width: number,
  room: Size,
): PageText {
  const text = shrinkToLongestLine(newText(page, boardColor, value, { width, height: 96 }));
  if (text.height <= 0.8 * room.height) return text;
  return shrinkToLongestLine({ ...text, width: Math.max(text.width, 0.8 * room.width) });
}

export function clonePageText(item: PageText, dx = 0, dy = 0): PageText {
  return { ...item, id: crypto.randomUUID(), centerX: item.centerX + dx, centerY: item.centerY + dy };
}

/**
 * The text as it is when one corner was dragged from where it was in `start`. The font follows the height. The
 * width follows the font, so that the lines stay as they are, until the pointer leaves the diagonal by more than
 * a letter.
 */
export function resizeTextFromCorner(
  start: PageText,
  corner: Corner,
  anchor: Point,
  drag: Point,
  measure: MeasureText = measureText,
): PageText {
  const written = writtenSize(start);
  const { width: startWidth, height: startHeight } = written;
  const startFont = drawnFontSize(written);
  const asked = writtenSize({ ...start, ...cornerFreeSize(start.angleDegrees, corner, anchor, drag) });
  const fontSize = clamp(startFont * clamp(asked.height / startHeight, minScale, maxScale), minFont, maxFont);
  const aside = asked.width - startWidth - ((asked.height - startHeight) * startWidth) / startHeight;
  const extra = Math.sign(aside) * Math.max(0, Math.abs(aside) - Math.max(28, startFont));
  const leastWidth = Math.max(minWidth, startWidth * minScale);
  const width = clamp(
    startWidth * (fontSize / startFont) + extra,
    leastWidth,
    Math.max(leastWidth, startWidth * maxScale),
  );
  const resized = { ...written, text: normalizeLineEnds(start.text), fontSize, width };
  const next = shownSize({ ...resized, height: wrappedHeight(resized, measure) }, start.scale);
  return sizeFromAnchor(next, corner, anchor, next.width, next.height);
}

/** The text written in a box of another size; its own top left corner stays where it is on the board. */
function sizeFromTopLeft(item: PageText, width: number, height: number): PageText {
  const [topLeft] = boxCorners(item);
  const next = shownSize({ ...writtenSize(item), width, height }, item.scale);
  return sizeFromAnchor(next, "br", topLeft, next.width, next.height);
}

/** The text written anew on a board that is larger by that scale: with its lines, and as large as it is drawn. */
export function settledText(text: PageText, scale: Point): PageText {
  const { centerX, centerY, ...shown } = shownText(text, scale);
  const fontSize = Math.max(leastStored, shown.fontSize);
  const share = drawnFontSize({ ...text, fontSize }) / drawnFontSize(text);
  const { width, height } = text;
  return raiseToText({ ...text, centerX, centerY, width: width * share, height: height * share, fontSize });
}

/** The text in a box as narrow as its longest line allows and as high as its lines need. */
export function shrinkToLongestLine(item: PageText, measure: MeasureText = measureText): PageText {
  const normal = { ...item, text: normalizeLineEnds(item.text) };
  const written = writtenSize(normal);
  // A line that has to wrap is wider than the box. By how much takes very long to measure.
  const wraps = boxLines(written, measure).length > hardLines(written.text).length;
  const longest = wraps ? Infinity : longestLineWidth(written, measure);
  const width = Math.max(minWidth, longest < written.width - sameSide ? longest : written.width);
  const height = wrappedHeight({ ...written, width }, measure);
  const same = Math.abs(width - written.width) < sameSide && Math.abs(height - written.height) < sameSide;
  return same ? normal : sizeFromTopLeft(normal, width, height);
}

/**
 * A small display once made a text smaller than it is drawn, together with its box. Lines that the box held then are
 * not to break in it.
 */
export function widenToText(item: PageText, measure: MeasureText = measureText): PageText {
  const share = item.fontSize / drawnFontSize(item);
  if (!isVisibleBox(item) || share <= 0 || share === 1) return item;
  const longest = longestLineWidth(item, measure);
  // The least width is up to 2 larger than the line.
  const held = longest === minWidth || (longest - 2) * share < item.width;
  return held && longest > item.width ? sizeFromTopLeft(item, longest, item.height) : item;
}

/** The text typed anew on a board that is larger by that scale, in a font that is larger by that factor. */
export function retypedText(text: PageText, { x, y }: Point, growth: number): PageText {
  const { centerX, centerY, width, height, fontSize } = text;
  const place = { centerX: centerX * x, centerY: centerY * y, width: width * x, height: height * y };
  const sized = { ...text, ...place, fontSize: fontSize * growth };
  return isVisibleBox(text) ? shrinkToLongestLine(widenToText(sized)) : sized;
}

/** The text in a box at least as high as its lines need, so that none is cut off. */
export function raiseToText(item: PageText, measure: MeasureText = measureText): PageText {
  if (!isVisibleBox(item)) return item;
  const written = writtenSize(item);
  const height = wrappedHeight(written, measure);
  return height > written.height + sameSide ? sizeFromTopLeft(item, written.width, height) : item;
}

/* What follows measures texts in the size that they were written in. */

/** The width of a box that holds every line without wrapping it. */
export function longestLineWidth(item: PageText, measure: MeasureText = measureText): number {
  const font = measure(item);
  const widths = hardLines(item.text).map(
    (line) => Math.ceil(font.width(line || " ") + 2 * textPadding(item).x) + 1,
  );
  return Math.max(minWidth, ...widths);
}

/** The lines that the text takes at the box's width. */
function boxLines(item: PageText, measure: MeasureText): string[] {
  return wrapText(measure(item), item.text || " ", item.width - 2 * textPadding(item).x);
}

/** The height that the text needs at the box's width. */
function wrappedHeight(item: PageText, measure: MeasureText = measureText): number {
  const padding = textPadding(item);
  const measured = boxLines(item, measure).length * measure(item).lineHeight + 2 * padding.y;
  return Math.max(minHeight, drawnFontSize(item) + 2 * padding.y, Math.ceil(measured) + 1);
}

/** Whether an edit left the text as it was, for undo. */
export function sameText(a: PageText, b: PageText): boolean {
  const near = (x: number, y: number, reach: number) => Math.abs(x - y) <= reach;
  return (
    a.text === b.text &&
    a.aboveInk === b.aboveInk &&
    a.zIndex === b.zIndex &&
    a.fontBold === b.fontBold &&
    a.fontFamily === b.fontFamily &&
    a.color === b.color &&
    near(a.centerX, b.centerX, sameSide) &&
    near(a.centerY, b.centerY, sameSide) &&
    near(a.width, b.width, sameSide) &&
    near(a.height, b.height, sameSide) &&
    near(a.angleDegrees, b.angleDegrees, 0.05) &&
    near(a.fontSize, b.fontSize, 0.05)
  );
}

/** Draws the texts from the lowest to the highest. */
export function drawPageTexts(surface: Surface, items: readonly PageText[]): void {
  const shown = items.filter(isVisibleBox);
  for (const item of shown.sort((a, b) => a.zIndex - b.zIndex)) drawItem(surface, item);
}

const isBlank = (item: PageText) => item.text.trim() === "";

/** The language, which also names the fallback fonts, and the lines in it. A text in a page is never changed in place. */
const wrapped = new WeakMap<PageText, { language: string; lines: string[] }>();

function linesOf(item: PageText, written: PageText, font: TextMeasure): string[] {
  const language = currentLanguage();
  const known = wrapped.get(item);
  if (known?.language === language) return known.lines;
  const shown = isBlank(item) ? text("text.placeholder") : item.text;
  const width = written.width - 2 * textPadding(written).x;
  const lines = hardLines(shown).flatMap((line) => inReadingOrder(line, wrapText(font, line, width)));
  wrapped.set(item, { language, lines });
  return lines;
}

/** Between which heights, in the surface's present coordinates, its bitmap lies. */
function seenHeights(surface: Surface): [top: number, bottom: number] {
  const { width, height } = surface.canvas;
  const back = surface.getTransform().inverse();
  const heights = [0, width].flatMap((x) => [0, height].map((y) => back.transformPoint({ x, y }).y));
  return [Math.min(...heights), Math.max(...heights)];
}

function drawItem(surface: Surface, item: PageText): void {
  const written = writtenSize(item);
  const { width, height } = written;
  const { scale = 1 } = item;
  surface.save();
  surface.translate(item.centerX, item.centerY);
  surface.rotate(radians(item.angleDegrees));
  surface.scale(scale, scale);
  surface.beginPath();
  surface.rect(-width / 2, -height / 2, width, height);
  surface.clip();
  if (isBlank(item)) surface.globalAlpha *= 0.55;
  surface.fillStyle = item.color;
  const font = useFont(surface, written);
  const padding = textPadding(written);
  const fromRight = writingDirection() === "rtl";
  surface.textAlign = fromRight ? "right" : "left";
  surface.textBaseline = "top";
  const x = fromRight ? width / 2 - padding.x : -width / 2 + padding.x;
  const [top, bottom] = seenHeights(surface);
  linesOf(item, written, font).forEach((line, index) => {
    const y = -height / 2 + padding.y + index * font.lineHeight;
    // Letters may reach into the lines beside them. A phone's text can be much longer than the board is high.
    const isSeen = y + 2 * font.lineHeight > top && y - font.lineHeight < bottom;
    if (line && isSeen) surface.fillText(line, x, y);
  });
  surface.restore();
}
