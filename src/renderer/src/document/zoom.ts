import type { Bounds, Size } from "../../../shared/size.ts";
import type { Point } from "./document.ts";

/** A rectangle of the board magnified onto the window: window = o + scale × (board − r). */
export interface BoardZoom {
  scale: number;
  /** Window px, relative to the board canvas. */
  ox: number;
  oy: number;
  /** The magnified rectangle in dip. */
  rx: number;
  ry: number;
  rw: number;
  rh: number;
}

export type Surface = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

const noZoom: BoardZoom = { scale: 1, ox: 0, oy: 0, rx: 0, ry: 0, rw: 0, rh: 0 };

/** One zoom for the whole page, so that every layer, tool and overlay agrees. */
let current: BoardZoom | undefined;
const followers: (() => void)[] = [];

export function setBoardZoom(zoom: BoardZoom | undefined): void {
  current = zoom;
  for (const follow of followers) follow();
}

/** Cuts a layer off, for good, where the magnified part of the board ends. */
export function clipToZoom(layer: HTMLElement): void {
  function follow(): void {
    layer.style.clipPath = current ? `inset(${current.oy}px ${current.ox}px)` : "";
  }
  followers.push(follow);
  follow();
}

/** Lays an element over the board for good: what it holds is placed in dip of the board, and zoomed with it. */
export function overlayBoard(overlay: HTMLElement | SVGElement): void {
  const { style } = overlay;
  function follow(): void {
    const { scale, ox, oy, rx, ry, rw, rh } = mapping();
    style.transform = current
      ? `translate(${ox}px, ${oy}px) scale(${scale}) translate(${-rx}px, ${-ry}px)`
      : "";
    style.clipPath = current ? `xywh(${rx}px ${ry}px ${rw}px ${rh}px)` : "";
  }
  overlay.classList.add("layer");
  style.transformOrigin = "0 0";
  document.body.append(overlay);
  followers.push(follow);
  follow();
}

export function boardZoom(): BoardZoom | undefined {
  return current;
}

function mapping(): BoardZoom {
  return current && current.scale > 0 ? current : noZoom;
}

export function boardZoomScale(): number {
  return Math.max(1, mapping().scale);
}

export function screenToBoard(x: number, y: number): Point {
  const { scale, ox, oy, rx, ry } = mapping();
  return { x: (x - ox) / scale + rx, y: (y - oy) / scale + ry };
}

export function boardToScreen(x: number, y: number): Point {
  const { scale, ox, oy, rx, ry } = mapping();
  return { x: ox + scale * (x - rx), y: oy + scale * (y - ry) };
}

export function pointerOnBoard(layer: HTMLElement, clientX: number, clientY: number): Point {
  const { left, top } = laidOutRect(layer);
  return screenToBoard(clientX - left, clientY - top);
}

export function boardPixelRatio(): number {
  return globalThis.devicePixelRatio || 1;
}

/** A layer asleep has no box, so it is woken for the moment of measuring. */
export function laidOutRect(layer: HTMLElement): DOMRect {
  if (!layer.classList.contains("asleep")) return layer.getBoundingClientRect();
  layer.classList.remove("asleep");
  const rect = layer.getBoundingClientRect();
  layer.classList.add("asleep");
  return rect;
}

export function boardBox(layer: HTMLElement): { width: number; height: number } {
  const { width, height } = laidOutRect(layer);
  return { width, height };
}

/** Below this a window is on its way in or out, and its size says nothing about the board. */
const leastSide = 64;

export const isBoardSize = ({ width, height }: Size): boolean => Math.min(width, height) >= leastSide;

/** The part of the board that is in view, in dip; none while the layer has no size. */
export function viewArea(layer: HTMLElement): (Point & { width: number; height: number }) | undefined {
  const { width, height } = boardBox(layer);
  if (width < 1 || height < 1) return undefined;
  const { rx, ry, rw, rh } = mapping();
  return rw > 1 && rh > 1 ? { x: rx, y: ry, width: rw, height: rh } : { x: 0, y: 0, width, height };
}

/** Takes an idle full-window layer out of the screen's composition. */
export function restCanvas(layer: HTMLElement, busy: boolean): void {
  layer.classList.toggle("asleep", !busy);
}

/** In device pixels. The browser may tell a length that is a whole number of them a hair too small, as at 225 %. */
const measuringError = 0.01;

/**
 * Gives a canvas the device pixels for a size in CSS px and returns the pixel ratio.
 * Any assignment of a size clears the canvas, hence only when it differs.
 */
export function sizeBitmap(canvas: HTMLCanvasElement, width: number, height: number): number {
  const ratio = boardPixelRatio();
  const pixels = (length: number) => Math.max(1, Math.floor(length * ratio + measuringError));
  const [pixelWidth, pixelHeight] = [pixels(width), pixels(height)];
  if (canvas.width !== pixelWidth) canvas.width = pixelWidth;
  if (canvas.height !== pixelHeight) canvas.height = pixelHeight;
  return ratio;
}

/** The scale and the whole device pixels of offset that every board layer is drawn with. */
export function boardTransform(): { scale: number; x: number; y: number } {
  const ratio = boardPixelRatio();
  const { scale, ox, oy, rx, ry } = mapping();
  return {
    scale: ratio * scale,
    x: Math.round(ratio * (ox - scale * rx)),
    y: Math.round(ratio * (oy - scale * ry)),
  };
}

/** The whole device pixels of the window that a box of the board touches. */
export function pixelsUnder(box: Bounds): Bounds {
  const { scale, x, y } = boardTransform();
  const left = Math.floor(x + box.x * scale);
  const top = Math.floor(y + box.y * scale);
  return {
    x: left,
    y: top,
    w: Math.ceil(x + (box.x + box.w) * scale) - left,
    h: Math.ceil(y + (box.y + box.h) * scale) - top,
  };
}

export function applyBoardTransform(context: Surface): void {
  const { scale, x, y } = boardTransform();
  context.imageSmoothingEnabled = true;
  context.imageSmoothingQuality = "high";
  context.setTransform(scale, 0, 0, scale, x, y);
}

export function clearBoard(context: Surface, layer: { width: number; height: number }): void {
  context.resetTransform();
  context.clearRect(0, 0, layer.width, layer.height);
  applyBoardTransform(context);
}
