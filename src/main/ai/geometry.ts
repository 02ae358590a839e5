import type { Display, Rectangle, Size } from "electron";
import type { AiCaptureRect } from "../../shared/ai.ts";

export const leastSize: Size = { width: 400, height: 500 };
export const fullSize: Size = { width: 560, height: 800 };
const barHeight = 90;
/** What a small display keeps free around the window. */
const margin = 40;

/** Where the two limits cross, the lower one wins. */
const within = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value));

/** The window in the middle of the reference, as far as the work area allows. */
export function windowBounds(reference: Rectangle, area: Rectangle): Rectangle {
  const width = within(area.width - margin, leastSize.width, fullSize.width);
  const height = within(area.height - margin, leastSize.height, fullSize.height);
  return {
    x: within(Math.round(reference.x + (reference.width - width) / 2), area.x, area.x + area.width - width),
    y: within(
      Math.round(reference.y + (reference.height - height) / 2),
      area.y,
      area.y + area.height - height,
    ),
    width,
    height,
  };
}

export function viewBounds({ width, height }: Size): { chat: Rectangle; bar: Rectangle } {
  const bar = Math.min(barHeight, height);
  return {
    chat: { x: 0, y: 0, width, height: height - bar },
    bar: { x: 0, y: height - bar, width, height: bar },
  };
}

function clampCrop(x: number, y: number, w: number, h: number, image: Size): Rectangle {
  const left = within(Math.round(x), 0, image.width - 1);
  const top = within(Math.round(y), 0, image.height - 1);
  return {
    x: left,
    y: top,
    width: within(Math.round(w), 1, image.width - left),
    height: within(Math.round(h), 1, image.height - top),
  };
}

/** A region of a window's content in a picture of its display, which need not have the size that was asked for. */
export function screenCrop(
  rect: AiCaptureRect,
  content: Rectangle,
  { bounds }: Pick<Display, "bounds">,
  image: Size,
): Rectangle {
  const across = bounds.width ? image.width / bounds.width : 1;
  const down = bounds.height ? image.height / bounds.height : 1;
  const x = (content.x + rect.x - bounds.x) * across;
  const y = (content.y + rect.y - bounds.y) * down;
  return clampCrop(x, y, rect.w * across, rect.h * down, image);
}

/** The same region in the window's own page. */
export const pageCrop = ({ x, y, w, h }: AiCaptureRect, content: Size): Rectangle =>
  clampCrop(x, y, w, h, content);
