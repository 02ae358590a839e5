/*
 * Flies the picture of a page into its thumbnail: it shrinks and bends, the side nearer the thumbnail first.
 *   const collect = createPageCollect(layer);
 *   collect.fly(picture, { x, y, w, h }, thumbnailBox, uncoverThumbnail);
 */

import { clamp } from "../../../shared/clamp.ts";
import type { Bounds } from "../../../shared/size.ts";
import { element } from "./element.ts";
import "./pageCollect.css";

type Picture = CanvasImageSource & { width: number; height: number };

interface PageCollect {
  /** `landed` runs at the arrival, and at once when there is nothing to fly; an abandoned flight never lands. */
  fly(picture: Picture, from: Bounds, to: Bounds, landed: () => void): void;
  cancel(): void;
}

const collectMs = 1100;
const fadeMs = 140;
/** How much later than the leading side the trailing one starts, and how far the middle is squeezed. */
const lead = 0.45;
const pinch = 0.22;

export function createPageCollect(stage: HTMLElement): PageCollect {
  const canvas = element("canvas", { class: "page-collect", hidden: true });
  stage.append(canvas);
  let frame = 0;

  function cancel(): void {
    cancelAnimationFrame(frame);
    canvas.hidden = true;
    canvas.style.opacity = "";
  }

  /** Calls `paint` with 0 to 1 on every frame of the time, then `done`. */
  function run(duration: number, paint: (progress: number) => void, done: () => void): void {
    let start: number | undefined;
    const next = (now: number) => {
      start ??= now;
      const progress = Math.min(1, (now - start) / duration);
      paint(progress);
      if (progress < 1) frame = requestAnimationFrame(next);
      else done();
    };
    frame = requestAnimationFrame(next);
  }

  return {
    fly(picture, from, to, landed) {
      cancel();
      if (Math.min(picture.width, picture.height, from.w, from.h, to.w, to.h) < 2) return landed();
      canvas.hidden = false;
      run(
        collectMs,
        (progress) => paintFlight(canvas, stage, picture, from, to, progress),
        () => {
          run(fadeMs, (progress) => (canvas.style.opacity = String(1 - progress)), cancel);
          landed();
        },
      );
    },
    cancel,
  };
}

function paintFlight(
  canvas: HTMLCanvasElement,
  stage: HTMLElement,
  picture: Picture,
  from: Bounds,
  to: Bounds,
  progress: number,
): void {
  const ratio = window.devicePixelRatio;
  const width = Math.floor(Math.max(1, stage.clientWidth) * ratio);
  const height = Math.floor(Math.max(1, stage.clientHeight) * ratio);
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
  const pen = canvas.getContext("2d");
  if (!pen) return;
  pen.reset();
  pen.scale(ratio, ratio);

  const strips = stripCount(picture.width);
  const columns = flightColumns(from, to, progress, strips, ratio);
  const outline = new Path2D();
  for (const { x, top } of columns) outline.lineTo(x, top);
  for (const { x, bottom } of columns.toReversed()) outline.lineTo(x, bottom);
  outline.closePath();

  pen.save();
  pen.clip(outline);
  for (let i = 0; i < strips; i++) {
    const [left, right] = [columns[i]!, columns[i + 1]!];
    if (right.x <= left.x) continue;
    const top = Math.min(left.top, right.top);
    const bottom = Math.max(left.bottom, right.bottom);
    const source = Math.floor((i * picture.width) / strips);
    const sourceWidth = Math.max(1, Math.floor(((i + 1) * picture.width) / strips) - source);
    pen.drawImage(
      picture,
      source,
      0,
      sourceWidth,
      picture.height,
      left.x,
      top,
      right.x - left.x,
      bottom - top,
    );
  }
  pen.restore();
  pen.lineWidth = 2;
  pen.lineJoin = "round";
  pen.strokeStyle = "#0789a3";
  pen.stroke(outline);
}

/** About one strip for every 8 px of the picture. */
export function stripCount(pictureWidth: number): number {
  return clamp(Math.floor(pictureWidth / 8), 24, 120);
}

interface FlightColumn {
  x: number;
  top: number;
  bottom: number;
}

/** The edges of the strips, from left to right, at a progress of 0 to 1. */
export function flightColumns(
  from: Bounds,
  to: Bounds,
  progress: number,
  strips: number,
  ratio: number,
): FlightColumn[] {
  const eased = smoothstep(progress);
  const leftwards = to.x + to.w / 2 < from.x + from.w / 2;
  const between = (start: number, end: number, t: number) => start + (end - start) * t;
  const columns: FlightColumn[] = [];
  let reached = Number.NEGATIVE_INFINITY;
  for (let i = 0; i <= strips; i++) {
    const u = i / strips;
    const side = leftwards ? u : 1 - u;
    const t = smoothstep(eased * (1 + lead) - side * lead);
    const x = between(from.x + from.w * u, to.x + to.w * u, t);
    const top = between(from.y, to.y, t);
    const bottom = between(from.y + from.h, to.y + to.h, t);
    const squeeze = Math.sin(u * Math.PI) * Math.sin(eased * Math.PI) * (bottom - top) * pinch;
    // On whole device pixels no seam shows between the strips.
    reached = Math.max(reached, Math.round(x * ratio) / ratio);
    columns.push({ x: reached, top: top + squeeze, bottom: Math.max(top + squeeze + 1, bottom - squeeze) });
  }
  return columns;
}

/** 0 below 0, 1 above 1, and a soft start and end between. */
function smoothstep(t: number): number {
  const inside = clamp(t, 0, 1);
  return inside * inside * (3 - 2 * inside);
}
