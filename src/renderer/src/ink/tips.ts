import type { Stroke, StrokePoint } from "../document/document.ts";
import { type Bounds, pointBounds } from "../document/rotatedBox.ts";
import { boardPixelRatio, boardTransform, boardZoom, pixelsUnder, restCanvas } from "../document/zoom.ts";
import { grow, inkMargin, overlap } from "./inkBox.ts";
import { type Nib, nibAt, type OutlinePath, traceOutline } from "./outline.ts";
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
interface Tips {
  /** Shows exactly these strokes. */
  paint(tails: ReadonlyMap<number, Tail>): void;
  clear(): void;
}

interface Shown {
  stroke: Stroke;
  nibs: readonly Nib[];
  /** The board transform that it was painted with. */
  transform: string;
}

interface Float {
  canvas: HTMLCanvasElement;
  surface: CanvasRenderingContext2D;
  /** The device pixels of the window that the bitmap covers. */
  place: Bounds;
  shown: Shown | undefined;
}

/** The way between two nibs is bent by the ones before and after them. */
const bendReach = 2;
/** Of a float's bitmap, in device pixels. */
const smallestSide = 512;

function areaOf(nibs: readonly Nib[]): Bounds {
  const radius = nibs.reduce((widest, nib) => Math.max(widest, nib.radius), 0);
  return grow(pointBounds(nibs) ?? { x: 0, y: 0, w: 0, h: 0 }, radius + inkMargin);
}

function covers(outer: Bounds, inner: Bounds): boolean {
  return (
    outer.x <= inner.x &&
    outer.y <= inner.y &&
    outer.x + outer.w >= inner.x + inner.w &&
    outer.y + outer.h >= inner.y + inner.h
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

/** How many equal nibs both lists begin with. */
function sharedStart(before: readonly Nib[], after: readonly Nib[]): number {
  const differing = after.findIndex(({ x, y, radius }, index) => {
    const old = before[index];
    return !old || old.x !== x || old.y !== y || old.radius !== radius;
  });
  return differing < 0 ? after.length : differing;
}

/** Traces those stretches of the way that may reach into the area. */
function traceWithin(path: OutlinePath, nibs: readonly Nib[], area: Bounds): void {
  const last = nibs.length - 1;
  let start = 0;
  for (let index = 0; index < last; index++) {
    const { x, y, radius } = nibs[index]!;
    const next = nibs[index + 1]!;
    const reach = Math.max(radius, next.radius) + inkMargin;
    const leg = {
      x: Math.min(x, next.x) - reach,
      y: Math.min(y, next.y) - reach,
      w: Math.abs(next.x - x) + 2 * reach,
      h: Math.abs(next.y - y) + 2 * reach,
    };
    if (overlap(leg, area)) continue;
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
    const float: Float = {
      canvas,
      surface: canvas.getContext("2d")!,
      place: { x: 0, y: 0, w: 0, h: 0 },
      shown: undefined,
    };
    // Whenever the graphics card was reset.
    canvas.addEventListener("contextrestored", () => {
      if (float.shown) repaint(float, float.shown, float.place);
    });
    return float;
  }

  function release(pen: number, float: Float): void {
    floats.delete(pen);
    float.shown = undefined;
    restCanvas(float.canvas, false);
    pool.push(float);
  }

  /** Puts the float around the pixels, with spare room on every side since nobody knows where the pen goes. */
  function place(float: Float, pixels: Bounds): void {
    const { canvas } = float;
    const w = sideFor(pixels.w, canvas.width);
    const h = sideFor(pixels.h, canvas.height);
    const x = Math.round(pixels.x + (pixels.w - w) / 2);
    const y = Math.round(pixels.y + (pixels.h - h) / 2);
    if (canvas.width !== w) canvas.width = w;
    if (canvas.height !== h) canvas.height = h;
    const ratio = boardPixelRatio();
    const css = { left: x, top: y, width: w, height: h };
    for (const [name, length] of Object.entries(css)) canvas.style.setProperty(name, `${length / ratio}px`);
    float.place = { x, y, w, h };
  }

  /** Clears some pixels and fills the parts of the stroke that reach into them. */
  function repaint(float: Float, { stroke, nibs }: Shown, pixels: Bounds): void {
    const { surface } = float;
    const { scale, x, y } = boardTransform();
    surface.save();
    surface.setTransform(1, 0, 0, 1, -float.place.x, -float.place.y);
    surface.beginPath();
    surface.rect(pixels.x, pixels.y, pixels.w, pixels.h);
    surface.clip();
    surface.clearRect(pixels.x, pixels.y, pixels.w, pixels.h);
    surface.transform(scale, 0, 0, scale, x, y);
    const zoom = boardZoom();
    if (zoom) {
      // As the layers are: somebody may be writing in the slot beside the magnified one.
      surface.beginPath();
      surface.rect(zoom.rx, zoom.ry, zoom.rw, zoom.rh);
      surface.clip();
    }
    surface.fillStyle = stroke.color;
    surface.beginPath();
    traceWithin(surface, nibs, {
      x: (pixels.x - x) / scale,
      y: (pixels.y - y) / scale,
      w: pixels.w / scale,
      h: pixels.h / scale,
    });
    surface.fill();
    surface.restore();
  }

  function show(float: Float, { stroke, points }: Tail): void {
    const transform = Object.values(boardTransform()).join();
    const known = float.shown?.stroke === stroke && float.shown.transform === transform;
    const before = known ? float.shown!.nibs : [];
    const nibs = points.map((point) => nibAt(stroke, point, paintedInkWidth));
    const shown = { stroke, nibs, transform };
    float.shown = shown;
    const kept = sharedStart(before, nibs);
    if (kept === before.length && kept === nibs.length) return;
    const first = Math.max(0, kept - bendReach);
    const changed = pixelsUnder(areaOf([...before.slice(first), ...nibs.slice(first)]));
    if (known && covers(float.place, changed)) {
      repaint(float, shown, changed);
    } else {
      place(float, pixelsUnder(areaOf(nibs)));
      repaint(float, shown, float.place);
    }
  }

  return {
    paint(tails) {
      for (const [pen, float] of [...floats]) {
        if (!tails.has(pen)) release(pen, float);
      }
      for (const [pen, tail] of tails) {
        const float = floats.get(pen) ?? pool.pop() ?? createFloat();
        floats.set(pen, float);
        show(float, tail);
        restCanvas(float.canvas, true);
      }
    },

    clear() {
      for (const [pen, float] of [...floats]) release(pen, float);
    },
  };
}
