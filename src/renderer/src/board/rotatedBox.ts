import type { PlacedItem, Point, RotatedBox } from "./document.ts";

/** Pictures, texts, selections and erasers are rectangles turned about their centre, clockwise since y grows down. */

export interface Bounds {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** Items thinner than this are neither drawn nor hit. */
const minVisibleSide = 0.5;

export function radians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}

/** Turns an offset clockwise on screen. */
export function turn(x: number, y: number, angleDegrees: number): Point {
  const angle = radians(angleDegrees);
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  return { x: x * cos - y * sin, y: x * sin + y * cos };
}

/** Top left, top right, bottom right and bottom left of the box before it was turned. */
export function boxCorners(box: RotatedBox): [Point, Point, Point, Point] {
  const corner = (sideX: number, sideY: number): Point => {
    const offset = turn((sideX * box.width) / 2, (sideY * box.height) / 2, box.angleDegrees);
    return { x: box.centerX + offset.x, y: box.centerY + offset.y };
  };
  return [corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)];
}

export function isVisibleBox(box: RotatedBox): boolean {
  return box.width >= minVisibleSide && box.height >= minVisibleSide;
}

/** Edges belong to the box; an invisible one contains nothing. */
export function boxContains(box: RotatedBox, point: Point): boolean {
  if (!isVisibleBox(box)) return false;
  const local = turn(point.x - box.centerX, point.y - box.centerY, -box.angleDegrees);
  return Math.abs(local.x) <= box.width / 2 && Math.abs(local.y) <= box.height / 2;
}

export function pointBounds(points: readonly Point[]): Bounds | undefined {
  if (points.length === 0) return undefined;
  let left = Number.POSITIVE_INFINITY;
  let top = Number.POSITIVE_INFINITY;
  let right = Number.NEGATIVE_INFINITY;
  let bottom = Number.NEGATIVE_INFINITY;
  for (const { x, y } of points) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x);
    bottom = Math.max(bottom, y);
  }
  return { x: left, y: top, w: right - left, h: bottom - top };
}

/** The upright rectangle around all visible boxes. */
export function boxBounds(boxes: readonly RotatedBox[]): Bounds | undefined {
  return pointBounds(boxes.filter(isVisibleBox).flatMap(boxCorners));
}

/** The item that a press at the point means: above the ink first, then the highest, then the last in the list. */
export function topItemAt<Item extends PlacedItem>(items: readonly Item[], point: Point): Item | undefined {
  const height = (item: Item) => item.zIndex + (item.aboveInk ? 1_000_000 : 0);
  let top: Item | undefined;
  for (const item of items) {
    if (boxContains(item, point) && (!top || height(item) >= height(top))) top = item;
  }
  return top;
}
