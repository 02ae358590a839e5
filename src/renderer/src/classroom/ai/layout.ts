// Where the snip's box and menu and the pieces of a reply go.

import type { AiCaptureRect } from "../../../../shared/ai.ts";
import { clamp } from "../../../../shared/clamp.ts";
import type { Size } from "../../../../shared/size.ts";
import type { Point } from "../../document/document.ts";
import { placeUnder } from "../../ui/place.ts";

type Rect = AiCaptureRect;

const minDrag = 4;
const menuGap = 8;
const windowMargin = 4;
const aboveToolbar = 12;

/** None when the drag was no more than a tap or a line. */
export function boxBetween(one: Point, other: Point): Rect | undefined {
  const [w, h] = [Math.abs(one.x - other.x), Math.abs(one.y - other.y)];
  if (w < minDrag || h < minDrag) return undefined;
  return { x: Math.min(one.x, other.x), y: Math.min(one.y, other.y), w, h };
}

/** The menu's top left corner: under the box, else above it, else as low as it may go. */
export function menuPlace(box: Rect, menu: Size, window: Size, toolbarTop: number | undefined): Point {
  const limit = toolbarTop === undefined ? window.height - windowMargin : toolbarTop - aboveToolbar;
  const room = { w: window.width, h: limit };
  return placeUnder(box, { w: menu.width, h: menu.height }, room, menuGap, windowMargin);
}

/** Of the view's height, when a text goes under the pictures. */
const pictureShare = 0.48;

/** A reply's pictures in a grid whose rows are centred, and its text under them. */
export function replyLayout(view: Point & Size, pictures: readonly Size[], withText: boolean) {
  const count = pictures.length;
  const area = withText ? { ...view, height: view.height * pictureShare } : view;
  const gap = Math.min(16, view.width * 0.03, view.height * 0.03);
  const columns = Math.max(1, Math.min(count, Math.ceil(Math.sqrt((count * area.width) / area.height))));
  const cell = { width: area.width / columns, height: area.height / Math.max(1, Math.ceil(count / columns)) };
  const room = (side: number) => side - Math.min(gap, side / 2);
  const textTop = count > 0 ? area.height + gap : 0;

  return {
    pictures: pictures.map(({ width, height }, index) => {
      const row = Math.floor(index / columns);
      const inRow = Math.min(columns, count - row * columns);
      const scale = Math.min(1, room(cell.width) / width, room(cell.height) / height);
      return {
        centerX: area.x + (area.width - inRow * cell.width) / 2 + ((index % columns) + 0.5) * cell.width,
        centerY: area.y + (row + 0.5) * cell.height,
        width: width * scale,
        height: height * scale,
      };
    }),
    textWidth: clamp(view.width * 0.62, 80, 680),
    textRoom: { width: view.width, height: view.height - textTop },
    textCenter: (height: number) => ({
      centerX: view.x + view.width / 2,
      centerY: view.y + textTop + (count > 0 ? height : Math.max(view.height, height)) / 2,
    }),
  };
}
