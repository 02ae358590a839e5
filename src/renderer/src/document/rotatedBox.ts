import type { Bounds } from "../../../shared/size.ts";
import type { PlacedItem, Point, RotatedBox } from "./document.ts";

/** Pictures, texts, selections and erasers are rectangles turned about their centre, clockwise since y grows down. */

export type { Bounds };

/** Items thinner than this are neither drawn nor hit. */
const minVisibleSide = 0.5;

export function radians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}

/** Turns an offset clockwise on screen. */
function turn(x: number, y: number, angleDegrees: number): Point {
  const angle = radians(angleDegrees);
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  return { x: x * cos - y * sin, y: x * sin + y * cos };
}

/** Turns a point about a pivot, clockwise on screen. */
export function turnPoint(point: Point, pivot: Point, angleDegrees: number): Point {
  const offset = turn(point.x - pivot.x, point.y - pivot.y, angleDegrees);
  return { x: pivot.x + offset.x, y: pivot.y + offset.y };
}

/** Top left, top right, bottom right and bottom left of the box before it was turned. */
export function boxCorners(box: RotatedBox): [Point, Point, Point, Point] {
  const center = { x: box.centerX, y: box.centerY };
  const corner = (sideX: number, sideY: number): Point =>
    turnPoint(
      { x: center.x + (sideX * box.width) / 2, y: center.y + (sideY * box.height) / 2 },
      center,
      box.angleDegrees,
    );
  return [corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)];
}

/** The box anew, scaled about a point. */
export function scaleBox<Box extends RotatedBox>(box: Box, factor: number, anchor: Point): Box {
  return {
    ...box,
    centerX: anchor.x + (box.centerX - anchor.x) * factor,
    centerY: anchor.y + (box.centerY - anchor.y) * factor,
    width: box.width * factor,
    height: box.height * factor,
  };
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

/** Edges belong to it here too. */
export function boundsContain({ x, y, w, h }: Bounds, point: Point): boolean {
  return point.x >= x && point.x <= x + w && point.y >= y && point.y <= y + h;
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

export type Corner = "tl" | "tr" | "bl" | "br";

const cornerSides: Record<Corner, readonly [x: number, y: number]> = {
  tl: [-1, -1],
  tr: [1, -1],
  bl: [-1, 1],
  br: [1, 1],
};

/** The size that a dragged corner asks for while the one opposite, the anchor, is held; negative past the anchor. */
export function cornerFreeSize(
  angleDegrees: number,
  corner: Corner,
  anchor: Point,
  drag: Point,
): { width: number; height: number } {
  const local = turn(drag.x - anchor.x, drag.y - anchor.y, -angleDegrees);
  const [x, y] = cornerSides[corner];
  return { width: local.x * x, height: local.y * y };
}

/** The box in another size, with the corner opposite the named one held on the anchor. */
export function sizeFromAnchor<Box extends RotatedBox>(
  box: Box,
  corner: Corner,
  anchor: Point,
  width: number,
  height: number,
): Box {
  const [x, y] = cornerSides[corner];
  const offset = turn((x * width) / 2, (y * height) / 2, box.angleDegrees);
  return { ...box, width, height, centerX: anchor.x + offset.x, centerY: anchor.y + offset.y };
}
