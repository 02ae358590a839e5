import type { Point, RotatedBox, Stroke } from "../../document/document.ts";
import {
  type Bounds,
  boundsContain,
  boxBounds,
  boxContains,
  boxCorners,
  type Corner,
} from "../../document/rotatedBox.ts";
import { paintedInkWidth } from "../../ink/width.ts";
import type { Selected } from "./selectionItems.ts";

/** Lengths in dip. */
const strokeMargin = 10;
const minStrokeSide = 40;
const rotationOffset = 28;
/** How far beside a handle a press still grabs it: a finger hides what it points at. */
const cornerReach = 16;
const rotationReach = 14;
const fingerReach = 22;
/** Corners reach into what is selected by this share of its shorter side, or a small thing could not be moved. */
const inwardReach = 0.3;

const cornerNames: readonly Corner[] = ["tl", "tr", "bl", "br"];

/** What a press can take hold of: a handle, or what is selected itself. */
export type Grip = Corner | "rotation" | "inside";

/** The lines and handles around what is selected. */
export interface Frame {
  /** The upright rectangle around everything. */
  readonly box: Bounds;
  readonly corners: Readonly<Record<Corner, Point>>;
  /** Only pictures can be turned: about the pivot, by a handle beyond the middle of the top edge. */
  readonly rotation?: { readonly pivot: Point; readonly top: Point; readonly handle: Point };
}

/** Moves and stretches points: x becomes x * scaleX + dx. */
export interface Stretch {
  readonly scaleX: number;
  readonly scaleY: number;
  readonly dx: number;
  readonly dy: number;
}

const asItIs: Stretch = { scaleX: 1, scaleY: 1, dx: 0, dy: 0 };

export function frameAround({ kind, items }: Selected): Frame | undefined {
  if (kind === "strokes") return strokesFrame(items);
  const box = boxBounds(items);
  if (!box) return undefined;
  if (kind === "texts") return boxFrame(box);
  const [only] = items;
  return only && items.length === 1 ? imageFrame(only, box) : imagesFrame(box);
}

/** The frame of strokes, or the one they would have stretched; the ink keeps its width. */
export function strokesFrame(strokes: readonly Stroke[], stretch = asItIs): Frame | undefined {
  const { scaleX, scaleY, dx, dy } = stretch;
  let left = Infinity;
  let top = Infinity;
  let right = -Infinity;
  let bottom = -Infinity;
  for (const stroke of strokes) {
    for (const point of stroke.points) {
      const half = paintedInkWidth(stroke, point) / 2;
      const x = point.x * scaleX + dx;
      const y = point.y * scaleY + dy;
      left = Math.min(left, x - half);
      top = Math.min(top, y - half);
      right = Math.max(right, x + half);
      bottom = Math.max(bottom, y + half);
    }
  }
  if (left > right) return undefined;
  const w = Math.max(minStrokeSide, right - left) + 2 * strokeMargin;
  const h = Math.max(minStrokeSide, bottom - top) + 2 * strokeMargin;
  return boxFrame({ x: (left + right - w) / 2, y: (top + bottom - h) / 2, w, h });
}

/** The corners of a turned item, named as they lay before it was turned. */
export function ownCorners(item: RotatedBox): Frame["corners"] {
  const [tl, tr, br, bl] = boxCorners(item);
  return { tl, tr, br, bl };
}

export function boxFrame(box: Bounds): Frame {
  const { x, y, w, h } = box;
  const corners = { tl: { x, y }, tr: { x: x + w, y }, br: { x: x + w, y: y + h }, bl: { x, y: y + h } };
  return { box, corners };
}

function imageFrame(image: RotatedBox, box: Bounds): Frame {
  const corners = ownCorners(image);
  const { tl, tr } = corners;
  const pivot = { x: image.centerX, y: image.centerY };
  const top = { x: (tl.x + tr.x) / 2, y: (tl.y + tr.y) / 2 };
  const beyond = 1 + rotationOffset / (image.height / 2);
  const handle = { x: pivot.x + (top.x - pivot.x) * beyond, y: pivot.y + (top.y - pivot.y) * beyond };
  return { box, corners, rotation: { pivot, top, handle } };
}

function imagesFrame(box: Bounds): Frame {
  const x = box.x + box.w / 2;
  return {
    ...boxFrame(box),
    rotation: {
      pivot: { x, y: box.y + box.h / 2 },
      top: { x, y: box.y },
      handle: { x, y: box.y - rotationOffset },
    },
  };
}

/** What a press at the point takes hold of. */
export function gripAt(
  selected: Selected,
  { box, corners, rotation }: Frame,
  point: Point,
  finger: boolean,
): Grip | undefined {
  const rotationLimit = finger ? fingerReach : rotationReach;
  if (rotation && distance(rotation.handle, point) <= rotationLimit) return "rotation";
  const inside =
    selected.kind === "images"
      ? selected.items.some((image) => boxContains(image, point))
      : boundsContain(box, point);
  const shorterSide = Math.min(distance(corners.tl, corners.tr), distance(corners.tl, corners.bl));
  const reach = Math.min(finger ? fingerReach : cornerReach, inside ? inwardReach * shorterSide : Infinity);
  const away = (name: Corner) => distance(corners[name], point);
  const [nearest] = cornerNames
    .filter((name) => away(name) <= reach)
    .sort((one, other) => away(one) - away(other));
  return nearest ?? (inside ? "inside" : undefined);
}

function distance(from: Point, to: Point): number {
  return Math.hypot(to.x - from.x, to.y - from.y);
}

/** How far up and down the frame reaches, its rotation handle included. */
export function frameSpan({ box, rotation }: Frame): { top: number; bottom: number } {
  const bottom = box.y + box.h;
  if (!rotation) return { top: box.y, bottom };
  const { y } = rotation.handle;
  return { top: Math.min(box.y, y - rotationReach), bottom: Math.max(bottom, y + rotationReach) };
}
