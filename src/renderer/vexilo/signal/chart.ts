// Paints one signal chart, whole and from nothing but its options.

import { type ColumnState, EDIR_M } from "../core/columnState.ts";
import { currentLanguage } from "../core/texts.ts";
import type { Scale } from "../ui/designGrid.ts";
import { windowScale } from "../ui/scale.ts";
import { type Band, barHeight, barLeft, type ChartGeometry, chartGeometry } from "./chartGeometry.ts";
import {
  RGB_BLACK,
  RGB_CAPTION,
  RGB_FLUCT,
  RGB_NG,
  RGB_NG_MARK,
  RGB_PASS,
  RGB_POWER,
  RGB_RED,
  RGB_STANDARD,
  RGB_VALUE,
  RGB_WHITE,
} from "./colors.ts";
import { gainsOf } from "./lamps.ts";
import { errorLampText, VERDICT } from "./verdict.ts";

export type ChartOptions = ColumnState & { zoomLayout: boolean };

/**
 * What one painting works with, measured once and handed to each step. Lengths are CSS px; the
 * context's transform turns them into device pixels.
 */
interface Sheet {
  context: CanvasRenderingContext2D;
  width: number;
  height: number;
  scale: Scale;
  geometry: ChartGeometry;
  options: ChartOptions;
}

const fonts = '"KaiTi", "Kaiti SC", "Noto Serif CJK SC", "Noto Sans CJK SC", sans-serif';

export function measureChart(canvas: HTMLCanvasElement, options: ChartOptions) {
  // The client size is 0 while the canvas has no layout, and the fallback then gives the geometry
  // something to divide.
  const [width, height] = [canvas.clientWidth || 300, canvas.clientHeight || 180];
  const scale = windowScale();
  return { width, height, scale, geometry: chartGeometry(width, height, scale, options) };
}

function useType({ context }: Sheet, size: number, color: string, weight = "normal"): void {
  context.font = `${weight} ${size}px ${fonts}`;
  context.fillStyle = color;
}

const useAxisType = (sheet: Sheet) =>
  useType(sheet, Math.max(1, Math.round(0.8 * sheet.scale.fontH)), RGB_BLACK);

/**
 * Lamps are counted from 1 here, so a `selectLed` of 0 means none.
 */
const hasTip = ({ textLampNO, selectLed, lampTip }: ChartOptions) =>
  textLampNO && selectLed > 0 && lampTip !== "";

function drawAxis(sheet: Sheet, { name, axis, lampNo }: Band): void {
  const { context, width, geometry } = sheet;
  useAxisType(sheet);
  // The line covers one px on each side of `axis`; bars end at `axis - 1` and so stand on it.
  context.fillRect(0, axis - 1, width, 2);
  const title = `${name}--->`;
  context.fillText(title, 5, axis + 1);
  // On a long frame the first numbers would run into the title, and the later ones into each other.
  const titleEnd = 5 + context.measureText(title).width;
  const widest = context.measureText(`${lampNo} `).width;
  // The smallest multiple of ten that leaves room for the widest number. With a width of 25 and a
  // step of 4, 25 / 40 rounds up to 1 and every 10th lamp is numbered; with a step of 2 it is
  // every 20th.
  const every = 10 * Math.ceil(widest / (10 * geometry.step));
  for (let lamp = every; lamp <= lampNo; lamp += every) {
    const x = (lamp - 1) * geometry.step;
    if (x >= titleEnd) context.fillText(String(lamp), x, axis + 1);
  }
}

function valueColor(options: ChartOptions, band: Band, value: number, i: number): string {
  const { selectLed, selectLedCoord, selectLedDir, zoomLayout } = options;
  // Without the zoom layout a side has a single band, so the direction needn't match.
  const isPointedAt =
    selectLed === i + 1 && selectLedCoord === band.coord && (!zoomLayout || selectLedDir === band.direction);
  if (isPointedAt && hasTip(options)) return RGB_BLACK;
  // With an `errAdc` of 20, a value of 39 in direction M is red and 40 is not. The other
  // directions go by `obqErrAdc`.
  return value < 2 * (band.direction === EDIR_M ? options.errAdc : options.obqErrAdc) ? RGB_RED : RGB_VALUE;
}

/**
 * The series share the same places, so the order matters: what is drawn later covers what is below
 * it, with the fluctuation on top.
 */
function drawBars({ context, geometry, options }: Sheet, band: Band): void {
  const { series } = options;
  const { name, axis } = band;
  const bar = (i: number, height: number, line = axis) =>
    context.fillRect(barLeft(geometry, i), line - 1 - height, geometry.barWidth, height);
  const bars = (values: readonly number[], color: string) => {
    context.fillStyle = color;
    for (const [i, value] of values.entries()) bar(i, barHeight(geometry, value));
  };
  // The bands of the zoom layout have names such as "XF", so they get neither standard nor
  // fluctuation.
  const isWholeSide = name === "X" || name === "Y";

  if (options.value) {
    for (const [i, value] of series[`value${name}`].entries()) {
      context.fillStyle = valueColor(options, band, value, i);
      bar(i, barHeight(geometry, value));
    }
  }
  if (options.standard && isWholeSide) bars(series[`standard${name}`], RGB_STANDARD);
  if (options.power && !options.autoRAgc) bars(series[`power${name}`], RGB_POWER);
  if (options.power && options.autoRAgc) {
    context.fillStyle = RGB_POWER;
    for (const [i, { transmit, receive }] of series[`power${name}`].map(gainsOf).entries()) {
      bar(i, barHeight(geometry, transmit));
      // The height is rounded down before it is multiplied, so these bars grow in steps of 8 px:
      // at 0.5 px per unit, a gain of 5 gives 2 and then 16 px.
      bar(i, 8 * barHeight(geometry, receive), band.gainLine);
    }
  }
  if (options.fluctuate && isWholeSide) bars(series[`fluctuation${name}`], RGB_FLUCT);
}

function drawMarks(sheet: Sheet, { marks }: Band): void {
  const { context, width, scale, geometry, options } = sheet;
  useAxisType(sheet);
  context.strokeStyle = options.zoomLayout ? RGB_STANDARD : RGB_BLACK;
  context.setLineDash([2, 2]);
  for (const { label, y } of marks) {
    context.beginPath();
    // Through the middle of a row of pixels, where a thin line stays sharp.
    context.moveTo(1, y + 0.5);
    context.lineTo(width, y + 0.5);
    context.stroke();
    context.fillText(label, geometry.labelX, y - scale.fontH);
  }
}

/** Answers where the caption can begin. */
function drawVerdict(sheet: Sheet): number {
  const { context, width, height, scale, options } = sheet;
  const { bError } = options.error;
  if (bError > VERDICT.PASS) {
    // The later steps place text by its left end and its top, so the centring must not outlast
    // this mark.
    context.save();
    useType(sheet, scale.sy(75), RGB_NG_MARK);
    context.textAlign = "center";
    context.textBaseline = "middle";
    context.fillText("NG×", width / 2, height / 2 - 20);
    context.restore();
  }
  const text = errorLampText(options.error, options);
  if (!text) return 5;
  if (bError === VERDICT.PASS) useType(sheet, scale.fontH, RGB_PASS, "bold");
  else useType(sheet, scale.fontH, RGB_NG);
  // The chart runs from the left in every language, but this sentence as its language does.
  context.fillText(
    currentLanguage() === "ar" && bError !== VERDICT.PASS ? `\u2067${text}\u2069` : text,
    5,
    5,
  );
  // Measured while the verdict's font is still set; `drawCaption` changes it right after.
  return 5 + context.measureText(text).width + scale.sx(8);
}

function drawCaption(sheet: Sheet): void {
  const { context, width, scale, geometry, options } = sheet;
  const x = options.auto ? drawVerdict(sheet) : 5;
  useType(sheet, scale.fontH, options.captionColor);
  const { magnX, magnY } = options;
  const showsMagnification = !options.zoomLayout && !options.autoRAgc && magnX !== "";
  // Keeps the text at the right edge, with at least 90 px for it: a text of 40 px begins at `width
  // - 90`, one of 120 px at `width - 125`.
  const leftOf = (text: string) => width - Math.max(90, context.measureText(text).width + 5);
  // After a long verdict, the caption of a frame with many boards is narrowed to the room that is left.
  const end = (showsMagnification ? leftOf(magnX) : width) - scale.sx(8);
  // When no room is left, `end - x` is zero or less and `fillText` draws nothing.
  context.fillText(options.caption, x, 5, end - x);

  if (!showsMagnification) return;
  context.fillText(magnX, leftOf(magnX), 10);
  // The first band is the X side, so this lands just below its axis, in the upper part of the Y
  // band.
  if (options.viewY) context.fillText(magnY, leftOf(magnY), geometry.bands[0]!.axis + 15);
}

function drawLampTip(sheet: Sheet): void {
  const { context, width, scale, geometry, options } = sheet;
  const { lampTip, tipX, tipY } = options;
  useType(sheet, scale.fontH, RGB_WHITE);
  const textWidth = context.measureText(lampTip).width;
  // The tip goes to the left when it would cross the right edge. With a width of 600, a step of 4
  // and a text of 110 px, a `tipX` of 500 would end at 614, so the text begins at 386.
  const fitsRight = tipX + geometry.step + textWidth <= width;
  const x = fitsRight ? tipX + geometry.step : tipX - geometry.step - textWidth;
  const top = Math.max(0, tipY - scale.fontH);
  context.fillRect(x - 2, top - 1, textWidth + 4, scale.fontH + 2);
  context.fillStyle = RGB_BLACK;
  context.fillText(lampTip, x, top);
}

function blankSheet(canvas: HTMLCanvasElement, options: ChartOptions): Sheet {
  const measures = measureChart(canvas, options);
  const ratio = window.devicePixelRatio || 1;
  const pixels = (length: number) => Math.max(1, Math.floor(length * ratio));
  // Setting a size allocates a new bitmap, even when it is the same.
  if (canvas.width !== pixels(measures.width)) canvas.width = pixels(measures.width);
  if (canvas.height !== pixels(measures.height)) canvas.height = pixels(measures.height);
  const context = canvas.getContext("2d")!;
  // Replaces the old transform instead of adding to it, so a canvas that is painted again isn't
  // scaled twice.
  context.setTransform(ratio, 0, 0, ratio, 0, 0);
  context.direction = "ltr";
  context.textBaseline = "top";
  context.fillStyle = RGB_WHITE;
  // A bitmap of unchanged size keeps the last painting, which this covers.
  context.fillRect(0, 0, measures.width, measures.height);
  return { ...measures, context, options };
}

export function drawHist(canvas: HTMLCanvasElement, options: ChartOptions): void {
  const sheet = blankSheet(canvas, options);
  const { context, width, height, scale, geometry } = sheet;
  if (!options.running) {
    useType(sheet, scale.fontH, RGB_CAPTION);
    context.fillText(options.caption, 5, 5);
    return;
  }
  for (const band of geometry.bands) drawAxis(sheet, band);
  // Uses the black that `drawAxis` left as the fill, so it must come before the bars.
  if (options.zoomLayout) context.fillRect(width - 1, 0, 2, height);
  // Each layer is finished for all bands before the next begins, so a bar that reaches into the
  // band above can't cover the marks there.
  for (const band of geometry.bands) drawBars(sheet, band);
  for (const band of geometry.bands) drawMarks(sheet, band);
  drawCaption(sheet);
  if (hasTip(options)) drawLampTip(sheet);
}
