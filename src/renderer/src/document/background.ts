/*
 * Paints a board's colour and grid, both on the full-size bottom layer and on small swatches. Each
 * grid kind is a list of column and row positions handed to a drawing helper that builds one path
 * and strokes or fills it once. The board uses wide cells and the tone's line colour, swatches a
 * tighter step and the stronger preview colour. After a resize the layer needs a new paint, since
 * sizing may clear the bitmap.
 */
import type { GridKind } from "../../../shared/config.ts";
import { type BoardTone, boardTone } from "./color.ts";
import { createStillLayer } from "./stillLayer.ts";
import { applyBoardTransform, boardBox, clearBoard, type Surface, sizeBitmap } from "./zoom.ts";

const cell = 40;
/** Lines sit half a dip before each cell's edge. */
const firstLine = cell - 0.5;
const swatchStep = 20;

interface BoardBackground {
  /** Fits the bitmap to the layer, which may clear it. */
  resize(): void;
  paint(color: string, grid: GridKind): void;
}

/**
 * The end itself is left out, and a start at or beyond it gives an empty list. From 39.5 in steps
 * of 40 up to 100 the count is ceil(60.5 / 40) = 2, giving 39.5 and 79.5.
 */
function positions(first: number, step: number, end: number): number[] {
  const count = Math.max(0, Math.ceil((end - first) / step));
  return Array.from({ length: count }, (_, index) => first + index * step);
}

/**
 * Sets both stroke and fill, because dots are filled while all other grids are stroked.
 */
function preparePen(context: Surface, color: string, lineWidth: number): void {
  context.lineWidth = lineWidth;
  context.lineCap = "butt";
  context.strokeStyle = color;
  context.fillStyle = color;
}

function drawLines(context: Surface, width: number, height: number, columns: number[], rows: number[]): void {
  context.beginPath();
  for (const y of rows) {
    context.moveTo(0, y);
    context.lineTo(width, y);
  }
  for (const x of columns) {
    context.moveTo(x, 0);
    context.lineTo(x, height);
  }
  context.stroke();
}

function drawDots(context: Surface, columns: number[], rows: number[], radius: number): void {
  context.beginPath();
  for (const y of rows) {
    for (const x of columns) {
      // Starts a new subpath where the arc begins; otherwise each dot would be joined to the one
      // before it and the fill would cover the space between.
      context.moveTo(x + radius, y);
      context.arc(x, y, radius, 0, Math.PI * 2);
    }
  }
  context.fill();
}

/** Both diagonals of every cell; the last cells reach beyond the area. */
function drawCellDiagonals(context: Surface, width: number, height: number): void {
  context.beginPath();
  for (const y of positions(0, cell, height)) {
    for (const x of positions(0, cell, width)) {
      context.moveTo(x, y + cell);
      context.lineTo(x + cell, y);
      context.moveTo(x, y);
      context.lineTo(x + cell, y + cell);
    }
  }
  context.stroke();
}

/** Falling and rising lines at 45 degrees, cut at the card's edges. */
function drawCardDiagonals(context: Surface, width: number, height: number): void {
  context.beginPath();
  // Starting at minus the height lets lines that enter through the left edge be drawn too. On a
  // card of 100 by 60, offset -40 runs from x 0 to 20: one line falls from (0, 40) to (20, 60),
  // the other rises from (0, 20) to (20, 0).
  for (const offset of positions(-height, swatchStep, width)) {
    const left = Math.max(0, offset);
    const right = Math.min(width, offset + height);
    // The first offset, minus the height, only touches a corner and has no length.
    if (left >= right) continue;
    context.moveTo(left, left - offset);
    context.lineTo(right, right - offset);
    context.moveTo(left, offset + height - left);
    context.lineTo(right, offset + height - right);
  }
  context.stroke();
}

/** Draws the grid in board dip, whatever the context's transform makes of them. */
function paintBoardGrid(
  context: Surface,
  width: number,
  height: number,
  grid: GridKind,
  tone: BoardTone,
): void {
  // Written as a negated test so that NaN sizes are turned away as well as zero.
  if (grid === "none" || !(width > 0 && height > 0)) return;
  preparePen(context, tone.line, 0.5);
  const columns = positions(firstLine, cell, width);
  const rows = positions(firstLine, cell, height);
  if (grid === "ruled") drawLines(context, width, height, [], rows);
  else if (grid === "grid") drawLines(context, width, height, columns, rows);
  else if (grid === "dot") drawDots(context, columns, rows, tone.light ? 1.2 : 1.4);
  else drawCellDiagonals(context, width, height);
}

/** The board's colour with its grid on it. */
export function paintGround(
  context: Surface,
  width: number,
  height: number,
  grid: GridKind,
  tone: BoardTone,
): void {
  context.fillStyle = tone.css;
  context.fillRect(0, 0, width, height);
  paintBoardGrid(context, width, height, grid, tone);
}

/** The grid as swatches show it: denser, stronger and centred on the card. */
function paintCard(context: Surface, width: number, height: number, grid: GridKind, tone: BoardTone): void {
  if (grid === "none") return;
  preparePen(context, tone.previewLine, 0.6);
  // Half the remainder goes to each side: a width of 110 gives 5, 25 up to 105. A width that
  // divides evenly would start on the edge at 0, so it starts one step in: 100 gives 20 to 80.
  const columns = positions((width % swatchStep) / 2 || swatchStep, swatchStep, width);
  const rows = positions((height % swatchStep) / 2 || swatchStep, swatchStep, height);
  if (grid === "ruled") drawLines(context, width, height, [], rows);
  else if (grid === "grid") drawLines(context, width, height, columns, rows);
  else if (grid === "dot") drawDots(context, columns, rows, 1.8);
  else drawCardDiagonals(context, width, height);
}

export function paintSwatch(
  canvas: HTMLCanvasElement,
  width: number,
  height: number,
  color: string,
  grid: GridKind,
): void {
  const context = canvas.getContext("2d")!;
  const ratio = sizeBitmap(canvas, width, height);
  const tone = boardTone(color);
  // Comes after sizeBitmap, since setting a canvas's size resets its transform. From here on,
  // drawing is in CSS pixels, not bitmap pixels.
  context.setTransform(ratio, 0, 0, ratio, 0, 0);
  context.fillStyle = tone.css;
  context.fillRect(0, 0, width, height);
  paintCard(context, width, height, grid, tone);
}

/** The bottom layer: the board's colour with its grid, which a board zoom magnifies with the ink. */
export function createBackground(layer: HTMLCanvasElement): BoardBackground {
  const context = layer.getContext("2d")!;
  const still = createStillLayer(layer);
  return {
    resize() {
      const { width, height } = boardBox(layer);
      sizeBitmap(layer, width, height);
      // Sizing the bitmap resets the context, so the board transform has to be applied again.
      applyBoardTransform(context);
    },
    paint(color, grid) {
      const tone = boardTone(color);
      // The page behind the layer takes the same opaque colour, so a plain board looks the same
      // with or without the layer's pixels.
      document.documentElement.style.backgroundColor = tone.css;
      document.body.style.backgroundColor = tone.css;
      const { width, height } = boardBox(layer);
      clearBoard(context, layer);
      paintGround(context, width, height, grid, tone);
      // Runs for every grid kind, because with "none" no update follows.
      still.clear();
      // The colour alone is the page's own.
      if (grid !== "none") still.update({ x: 0, y: 0, w: width, h: height });
    },
  };
}
