import type { Stroke, StrokePoint } from "../board/document.ts";
import type { Bounds } from "../board/rotatedBox.ts";
import { boardPixelRatio, boardTransform, restCanvas } from "../board/zoom.ts";
import { type Nib, nibsAlong, type OutlinePath, traceOutline } from "./outline.ts";
import "./tips.css";
import { paintedInkWidth } from "./width.ts";

/** A live stroke with the points to show for it now, which may run ahead of its own. */
export interface Tail {
  stroke: Stroke;
  points: readonly StrokePoint[];
}

/**
 * Small surfaces that float over the finished ink, one for each pen that writes. A stroke grows at its end, so
 * each paint touches only the few device pixels around what changed, however long the stroke and full the page.
 */
export interface Tips {
  /** Shows exactly these strokes. */
  paint(tails: ReadonlyMap<number, Tail>): void;
  clear(): void;
}

/** In device pixels of the window. */
interface PixelBox {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

interface Float {
  canvas: HTMLCanvasElement;
  surface: CanvasRenderingContext2D;
  /** The part of the window that the bitmap covers. */
  place: PixelBox;
  /** What it shows; undefined before the first paint of a stroke. */
  shown: { stroke: Stroke; nibs: Nib[]; transform: string } | undefined;
}

type Transform = ReturnType<typeof boardTransform>;

/** The ink may swing out between its points, and its edges are soft, in dip. */
const margin = 5;
/** The way between two nibs is bent by the nibs before and after them. */
const bendReach = 2;
/** Of a float's bitmap, in device pixels. */
const smallestSide = 512;

function pixelBox(nibs: readonly Nib[], first: number, last: number, { scale, x, y }: Transform): PixelBox {
  const box = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity };
  for (let index = Math.max(0, first); index <= last && index < nibs.length; index++) {
    const nib = nibs[index]!;
    const reach = nib.radius + margin;
    box.left = Math.min(box.left, Math.floor(x + (nib.x - reach) * scale));
    box.top = Math.min(box.top, Math.floor(y + (nib.y - reach) * scale));
    box.right = Math.max(box.right, Math.ceil(x + (nib.x + reach) * scale));
    box.bottom = Math.max(box.bottom, Math.ceil(y + (nib.y + reach) * scale));
  }
  return box;
}

function join(a: PixelBox, b: PixelBox): PixelBox {
  return {
    left: Math.min(a.left, b.left),
    top: Math.min(a.top, b.top),
    right: Math.max(a.right, b.right),
    bottom: Math.max(a.bottom, b.bottom),
  };
}

function covers(outer: PixelBox, inner: PixelBox): boolean {
  return (
    outer.left <= inner.left &&
    outer.top <= inner.top &&
    outer.right >= inner.right &&
    outer.bottom >= inner.bottom
  );
}

/**
 * A new bitmap costs more than many paints, so there are few sizes, and a float keeps a larger one that an earlier
 * stroke needed unless it is out of proportion.
 */
function sideFor(length: number, current: number): number {
  if (length <= current && current <= 1024) return current;
  return length <= smallestSide ? smallestSide : Math.ceil(length / 1024) * 1024;
}

/** A place around the box, with the spare room on both sides since nobody knows where the pen goes. */
function placeAround(box: PixelBox, canvas: HTMLCanvasElement): PixelBox {
  const width = sideFor(box.right - box.left, canvas.width);
  const height = sideFor(box.bottom - box.top, canvas.height);
  const left = Math.round((box.left + box.right - width) / 2);
  const top = Math.round((box.top + box.bottom - height) / 2);
  return { left, top, right: left + width, bottom: top + height };
}

function firstChange(before: readonly Nib[], after: readonly Nib[]): number {
  const shared = Math.min(before.length, after.length);
  for (let index = 0; index < shared; index++) {
    const a = before[index]!;
    const b = after[index]!;
    if (a.x !== b.x || a.y !== b.y || a.radius !== b.radius) return index;
  }
  return shared;
}

/** Traces those stretches of the way that may reach into the area. */
function traceWithin(path: OutlinePath, nibs: readonly Nib[], { x, y, w, h }: Bounds): void {
  const last = nibs.length - 1;
  let start = 0;
  for (let index = 0; index < last; index++) {
    const a = nibs[index]!;
    const b = nibs[index + 1]!;
    const reach = Math.max(a.radius, b.radius) + margin;
    const away =
      Math.max(a.x, b.x) + reach < x ||
      Math.min(a.x, b.x) - reach > x + w ||
      Math.max(a.y, b.y) + reach < y ||
      Math.min(a.y, b.y) - reach > y + h;
    if (!away) continue;
    if (start < index) traceOutline(path, nibs, start, index);
    start = index + 1;
  }
  if (start < last || last === 0) traceOutline(path, nibs, start, last);
}

export function createTips(wet: HTMLCanvasElement): Tips {
  const floats = new Map<number, Float>();
  const pool: Float[] = [];

  function createFloat(): Float {
    const canvas = document.createElement("canvas");
    canvas.className = "tip-float asleep";
    canvas.width = canvas.height = smallestSide;
    wet.before(canvas);
    const place = { left: 0, top: 0, right: 0, bottom: 0 };
    return { canvas, surface: canvas.getContext("2d")!, place, shown: undefined };
  }

  function release(pen: number, float: Float): void {
    floats.delete(pen);
    float.shown = undefined;
    restCanvas(float.canvas, false);
    pool.push(float);
  }

  function move(float: Float, place: PixelBox): void {
    const { canvas } = float;
    const ratio = boardPixelRatio();
    const width = place.right - place.left;
    const height = place.bottom - place.top;
    if (canvas.width !== width) canvas.width = width;
    if (canvas.height !== height) canvas.height = height;
    Object.assign(canvas.style, {
      left: `${place.left / ratio}px`,
      top: `${place.top / ratio}px`,
      width: `${width / ratio}px`,
      height: `${height / ratio}px`,
    });
    float.place = place;
  }

  /** Clears a box and fills the parts of the stroke that reach into it. */
  function repaint(
    { surface, place }: Float,
    color: string,
    nibs: Nib[],
    box: PixelBox,
    view: Transform,
  ): void {
    const { scale, x, y } = view;
    const left = box.left - place.left;
    const top = box.top - place.top;
    const width = box.right - box.left;
    const height = box.bottom - box.top;
    surface.save();
    surface.resetTransform();
    surface.beginPath();
    surface.rect(left, top, width, height);
    surface.clip();
    surface.clearRect(left, top, width, height);
    surface.setTransform(scale, 0, 0, scale, x - place.left, y - place.top);
    surface.fillStyle = color;
    surface.beginPath();
    traceWithin(surface, nibs, {
      x: (box.left - x) / scale,
      y: (box.top - y) / scale,
      w: width / scale,
      h: height / scale,
    });
    surface.fill();
    surface.restore();
  }

  function paintTail(float: Float, { stroke, points }: Tail): void {
    const view = boardTransform();
    const transform = Object.values(view).join();
    const nibs = nibsAlong(stroke, points, paintedInkWidth);
    const last = nibs.length - 1;
    const { shown } = float;
    float.shown = { stroke, nibs, transform };
    if (shown?.stroke === stroke && shown.transform === transform) {
      const change = firstChange(shown.nibs, nibs);
      if (change > last && shown.nibs.length === nibs.length) return;
      const first = change - bendReach;
      const fresh = pixelBox(nibs, first, last, view);
      if (covers(float.place, fresh)) {
        const stale = pixelBox(shown.nibs, first, shown.nibs.length - 1, view);
        repaint(float, stroke.color, nibs, join(fresh, stale), view);
        return;
      }
    }
    move(float, placeAround(pixelBox(nibs, 0, last, view), float.canvas));
    repaint(float, stroke.color, nibs, float.place, view);
  }

  return {
    paint(tails) {
      for (const [pen, float] of [...floats]) {
        if (!tails.has(pen)) release(pen, float);
      }
      for (const [pen, tail] of tails) {
        const float = floats.get(pen) ?? pool.pop() ?? createFloat();
        floats.set(pen, float);
        paintTail(float, tail);
        restCanvas(float.canvas, true);
      }
    },

    clear() {
      for (const [pen, float] of [...floats]) release(pen, float);
    },
  };
}
