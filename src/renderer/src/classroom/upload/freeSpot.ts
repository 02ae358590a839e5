import { clamp } from "../../../../shared/clamp.ts";
import type { Size } from "../../../../shared/size.ts";
import type { Point } from "../../document/document.ts";
import { distance } from "../../document/vector.ts";

export interface Area extends Size {
  x: number;
  y: number;
}

/** The preferred spots, in parts of the visible area. */
const slots = [
  [0.22, 0.22],
  [0.78, 0.22],
  [0.78, 0.78],
  [0.22, 0.78],
  [0.2, 0.5],
  [0.8, 0.5],
  [0.5, 0.18],
  [0.5, 0.82],
] as const;
const cascadeTries = 64;

const inside = ({ x, y, width, height }: Area, left: number, top: number): Area => ({
  x: x + left,
  y: y + top,
  width: Math.max(0, width - 2 * left),
  height: Math.max(0, height - 2 * top),
});

const within = (box: Area, x: number, y: number): Point => ({
  x: clamp(x, box.x, box.x + box.width),
  y: clamp(y, box.y, box.y + box.height),
});

/** The middle, the preferred spots and a grid over the box, all moved into the room; the nearest to the middle first. */
function candidates(area: Area, box: Area, room: Area, gap: number): Point[] {
  const origin = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  const cells = new Map<string, Point>();
  function add(x: number, y: number): void {
    const point = within(room, x, y);
    const cell = `${Math.round(point.x / 4)} ${Math.round(point.y / 4)}`;
    if (!cells.has(cell)) cells.set(cell, point);
  }
  add(origin.x, origin.y);
  for (const [x, y] of slots) add(area.x + x * area.width, area.y + y * area.height);
  const count = (side: "width" | "height") =>
    Math.max(3, Math.ceil(box[side] / Math.max(1.35 * gap, 0.14 * area[side])) + 1);
  const [columns, rows] = [count("width"), count("height")];
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      add(box.x + (column * box.width) / (columns - 1), box.y + (row * box.height) / (rows - 1));
    }
  }
  // Rounding errors must not decide between spots that are equally far.
  const far = (point: Point) => Math.round(distance(point, origin) * 1e6);
  return [...cells.values()].sort((a, b) => far(a) - far(b));
}

/** The spot nearest to the middle that is clear, on a finer grid than the usual one. */
function clearSpot(room: Area, isClear: (point: Point) => boolean): Point | undefined {
  const origin = { x: room.x + room.width / 2, y: room.y + room.height / 2 };
  const step = 20;
  let nearest: Point | undefined;
  for (let y = room.y; y <= room.y + room.height; y += step) {
    for (let x = room.x; x <= room.x + room.width; x += step) {
      const closer = !nearest || distance({ x, y }, origin) < distance(nearest, origin);
      if (closer && isClear({ x, y })) nearest = { x, y };
    }
  }
  return nearest;
}

/** Cell by cell, and every lap a little aside of the one before. */
function cascadePoint(box: Area, room: Area, number: number): Point {
  const [width, height] = [Math.max(1, box.width), Math.max(1, box.height)];
  const columns = Math.max(3, Math.floor(width / 160));
  const rows = Math.max(3, Math.floor(height / 120));
  const lap = Math.floor(number / (columns * rows));
  const cell = number % (columns * rows);
  return within(
    room,
    box.x + (((cell % columns) + 0.5) * width) / columns + (lap % 4) * 28,
    box.y + ((Math.floor(cell / columns) + 0.5) * height) / rows + Math.floor(lap / 4) * 28,
  );
}

/**
 * Answers `freeSpot`, which finds the centre for a new item among those on the page. With `isWhole` all of the item lies in
 * the area, and on no other while there is room; one that is too large for the area begins there.
 */
export function createSpotFinder() {
  let cascade = 0;

  return function freeSpot(area: Area, taken: readonly (Point & Size)[], size: Size, isWhole = false): Point {
    const box = inside(area, 0.1 * area.width, 0.1 * area.height);
    const room = isWhole
      ? inside(area, Math.max(0.1 * area.width, size.width / 2), Math.max(0.1 * area.height, size.height / 2))
      : box;
    const gap = Math.max(140, 0.42 * Math.min(size.width, size.height));
    const isFree = (point: Point, least: number) => taken.every((centre) => distance(centre, point) >= least);
    const isClear = ({ x, y }: Point) =>
      taken.every(
        (item) =>
          Math.abs(item.x - x) >= (item.width + size.width) / 2 ||
          Math.abs(item.y - y) >= (item.height + size.height) / 2,
      );
    const free = candidates(area, box, room, gap).filter((point) => isFree(point, gap));
    const spot = isWhole ? (free.find(isClear) ?? clearSpot(room, isClear) ?? free[0]) : free[0];
    if (spot) return spot;

    cascade = Math.max(cascade, taken.length);
    for (let tries = 0; ; tries++) {
      const point = cascadePoint(box, room, cascade++);
      if (tries === cascadeTries || isFree(point, 0.85 * gap)) return point;
    }
  };
}
