import { clamp } from "../../../../shared/clamp.ts";
import type { Extent } from "../../../../shared/size.ts";
import type { Point } from "../../document/document.ts";
import type { Bounds, Corner } from "../../document/rotatedBox.ts";
import { keepWithin, placeUnder } from "../../ui/place.ts";

const zoom = 2;
const minLens = 4;
const menuGap = 8;
const menuInset = 4;
const cornerReach = 14;

export const corners = ["tl", "tr", "bl", "br"] as const satisfies readonly Corner[];
const opposite = { tl: "br", tr: "bl", bl: "tr", br: "tl" } as const;

const isLeft = (corner: Corner) => corner.endsWith("l");
const isTop = (corner: Corner) => corner.startsWith("t");

function cornerOf({ x, y, w, h }: Bounds, corner: Corner): Point {
  return { x: isLeft(corner) ? x : x + w, y: isTop(corner) ? y : y + h };
}

/** A square in the middle of the window. */
export function firstLens({ w, h }: Extent): Bounds {
  const side = clamp(Math.min(w, h) / 4, 120, 280);
  return { x: (w - side) / 2, y: (h - side) / 2, w: side, h: side };
}

export function clampLens(lens: Bounds, area: Extent): Bounds {
  const w = clamp(lens.w, minLens, area.w);
  const h = clamp(lens.h, minLens, area.h);
  return { x: keepWithin(lens.x, w, area.w), y: keepWithin(lens.y, h, area.h), w, h };
}

/** The nearest corner within reach; of two as near, the later one. */
export function hitCorner(lens: Bounds, point: Point): Corner | undefined {
  let nearest: Corner | undefined;
  let least = cornerReach ** 2;
  for (const corner of corners) {
    const { x, y } = cornerOf(lens, corner);
    const distance = (point.x - x) ** 2 + (point.y - y) ** 2;
    if (distance <= least) [nearest, least] = [corner, distance];
  }
  return nearest;
}

/** Start and length on one axis; `backward` is the side on which a lens that is too thin grows. */
function span(anchor: number, pointer: number, backward: boolean, limit: number): [number, number] {
  let end = clamp(pointer, 0, limit);
  if (Math.abs(end - anchor) < minLens) end = anchor + (backward ? -minLens : minLens);
  const start = Math.max(0, Math.min(anchor, end));
  return [start, Math.max(minLens, Math.min(limit, Math.max(anchor, end)) - start)];
}

/** The lens of the press with one corner at the pointer; past the opposite corner it flips. */
export function resizeTo(atPress: Bounds, corner: Corner, pointer: Point, area: Extent): Bounds {
  const anchor = cornerOf(atPress, opposite[corner]);
  const [x, w] = span(anchor.x, pointer.x, isLeft(corner), area.w);
  const [y, h] = span(anchor.y, pointer.y, isTop(corner), area.h);
  return { x, y, w, h };
}

/** The part of a picture, stretched over the area, that fills the lens. */
export function lensSource({ x, y, w, h }: Bounds, area: Extent, picture: Extent): Bounds {
  const [across, down] = [picture.w / area.w, picture.h / area.h];
  return {
    x: (x + (w - w / zoom) / 2) * across,
    y: (y + (h - h / zoom) / 2) * down,
    w: (w / zoom) * across,
    h: (h / zoom) * down,
  };
}

/** Below the lens where there is room, else above it, else at the bottom. */
export function menuPlace(lens: Bounds, menu: Extent, area: Extent): Point {
  return placeUnder(lens, menu, { w: area.w, h: area.h - menuInset }, menuGap, menuInset);
}
