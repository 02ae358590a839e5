import { clamp } from "../../../../shared/clamp.ts";
import type { PageImage, PageText, Point, Stroke } from "../../document/document.ts";
import { maxScale, minScale, minSide, scaleImages } from "../../document/images.ts";
import { cloneStroke } from "../../document/pages.ts";
import { type Corner, cornerFreeSize, sizeFromAnchor, turnPoint } from "../../document/rotatedBox.ts";
import { raiseToText, resizeTextFromCorner, scaleTexts, shrinkToLongestLine } from "../../document/texts.ts";
import {
  boxFrame,
  type Frame,
  frameAround,
  ownCorners,
  type Stretch,
  strokesFrame,
} from "./selectionFrame.ts";
import type { Selected } from "./selectionItems.ts";

/** What a gesture has made of the selection. */
export interface Outcome {
  readonly frame: Frame | undefined;
  /** Thousands of strokes take long to make anew, so that waits until somebody asks for them. */
  selected(): Selected;
  /** What the selection becomes once the pointer lifts, where that is something else. */
  settled?(): Selected;
}

/** Follows the pointer that took hold of the selection; undefined while it leaves everything as it was. */
export type Gesture = (point: Point) => Outcome | undefined;

const opposite: Record<Corner, Corner> = { tl: "br", tr: "bl", br: "tl", bl: "tr" };
/** Smaller changes of a scale, and in dip of a side or a place, are none. */
const sameScale = 1e-4;
const sameTextSide = 0.5;
const sameFont = 0.05;
const sameImageSide = 0.05;
const sameAngle = 0.005;
const samePlace = 0.5;

function outcome(selected: Selected): Outcome {
  return { frame: frameAround(selected), selected: () => selected };
}

/** Moves the selection along with the pointer. */
export function moving(selected: Selected, { box }: Frame, press: Point): Gesture {
  return (point) => {
    const dx = point.x - press.x;
    const dy = point.y - press.y;
    if (Math.hypot(dx, dy) < samePlace) return undefined;
    const shift = <Item extends { centerX: number; centerY: number }>(item: Item): Item => ({
      ...item,
      centerX: item.centerX + dx,
      centerY: item.centerY + dy,
    });
    switch (selected.kind) {
      case "strokes":
        return {
          frame: boxFrame({ ...box, x: box.x + dx, y: box.y + dy }),
          selected: () => ({
            kind: "strokes",
            items: selected.items.map((stroke) => cloneStroke(stroke, dx, dy)),
          }),
        };
      case "texts":
        return outcome({ kind: "texts", items: selected.items.map(shift) });
      case "images":
        return outcome({ kind: "images", items: selected.items.map(shift) });
    }
  };
}

/** Drags one corner while the opposite one stays where it is. */
export function resizing(selected: Selected, frame: Frame, corner: Corner, press: Point): Gesture {
  const [first] = selected.items;
  const only = first && selected.items.length === 1 ? selected : undefined;
  if (only?.kind === "texts") return reflowing(only.items[0]!, corner, press);
  if (only?.kind === "images") return stretchingImage(only.items[0]!, corner, press);

  const { box, corners } = frame;
  const anchor = corners[opposite[corner]];
  const scaleAt = (point: Point) => {
    const { width, height } = cornerFreeSize(0, corner, anchor, dragged(corners[corner], press, point));
    return { x: width / box.w, y: height / box.h };
  };
  if (selected.kind === "strokes") {
    return (point) => stretchStrokes(selected.items, corner, anchor, scaleAt(point));
  }
  return (point) => {
    const { x, y } = scaleAt(point);
    const scale = Math.min(x, y);
    if (Math.abs(scale - 1) < sameScale) return undefined;
    if (selected.kind === "images") {
      return outcome({ kind: "images", items: scaleImages(selected.items, scale, anchor) });
    }
    const items = scaleTexts(selected.items, scale, anchor);
    return {
      ...outcome({ kind: "texts", items }),
      // Lines aren't quite in proportion to their font, and many of them would end below the box.
      settled: () => ({ kind: "texts", items: items.map((item) => raiseToText(item)) }),
    };
  };
}

/** Where the corner is dragged to: the press need not have hit it exactly. */
function dragged(corner: Point, press: Point, point: Point): Point {
  return { x: corner.x + point.x - press.x, y: corner.y + point.y - press.y };
}

/** Strokes stretch either way on their own; their ink keeps its width. */
function stretchStrokes(
  strokes: readonly Stroke[],
  corner: Corner,
  anchor: Point,
  scale: Point,
): Outcome | undefined {
  const scaleX = clamp(scale.x, minScale, maxScale);
  const scaleY = clamp(scale.y, minScale, maxScale);
  if (Math.abs(scaleX - 1) < sameScale && Math.abs(scaleY - 1) < sameScale) return undefined;
  const aboutAnchor = { scaleX, scaleY, dx: anchor.x * (1 - scaleX), dy: anchor.y * (1 - scaleY) };
  const frame = strokesFrame(strokes, aboutAnchor);
  if (!frame) return undefined;
  // The frame's margin and the ink's width do not stretch, which moves the held corner off the anchor.
  const held = frame.corners[opposite[corner]];
  const dx = anchor.x - held.x;
  const dy = anchor.y - held.y;
  const stretch = { scaleX, scaleY, dx: aboutAnchor.dx + dx, dy: aboutAnchor.dy + dy };
  return {
    frame: boxFrame({ ...frame.box, x: frame.box.x + dx, y: frame.box.y + dy }),
    selected: () => ({ kind: "strokes", items: strokes.map((stroke) => stretched(stroke, stretch)) }),
  };
}

function stretched(stroke: Stroke, { scaleX, scaleY, dx, dy }: Stretch): Stroke {
  const points = stroke.points.map((point) => ({
    ...point,
    x: point.x * scaleX + dx,
    y: point.y * scaleY + dy,
  }));
  return { ...stroke, points };
}

/** The lines of a single text flow anew; once the pointer lifts, its box closes around them. */
function reflowing(text: PageText, corner: Corner, press: Point): Gesture {
  const corners = ownCorners(text);
  return (point) => {
    const drag = dragged(corners[corner], press, point);
    const next = resizeTextFromCorner(text, corner, corners[opposite[corner]], drag);
    const same =
      Math.abs(next.width - text.width) <= sameTextSide &&
      Math.abs(next.height - text.height) <= sameTextSide &&
      Math.abs(next.fontSize - text.fontSize) <= sameFont;
    if (same) return undefined;
    return {
      ...outcome({ kind: "texts", items: [next] }),
      settled: () => ({ kind: "texts", items: [shrinkToLongestLine(next)] }),
    };
  };
}

/** A single picture stretches freely along its own sides. */
function stretchingImage(image: PageImage, corner: Corner, press: Point): Gesture {
  const corners = ownCorners(image);
  const anchor = corners[opposite[corner]];
  const limit = (side: number, start: number) =>
    clamp(side, Math.max(minSide, start * minScale), start * maxScale);
  return (point) => {
    const drag = dragged(corners[corner], press, point);
    const asked = cornerFreeSize(image.angleDegrees, corner, anchor, drag);
    const width = limit(asked.width, image.width);
    const height = limit(asked.height, image.height);
    const same =
      Math.abs(width - image.width) <= sameImageSide && Math.abs(height - image.height) <= sameImageSide;
    if (same) return undefined;
    return outcome({ kind: "images", items: [sizeFromAnchor(image, corner, anchor, width, height)] });
  };
}

/** Turns pictures about the pivot, as far as the pointer goes around it; full turns add up. */
export function turning(images: readonly PageImage[], pivot: Point, press: Point): Gesture {
  const angleAt = ({ x, y }: Point) => (Math.atan2(y - pivot.y, x - pivot.x) * 180) / Math.PI;
  let last = angleAt(press);
  let turned = 0;
  return (point) => {
    const angle = angleAt(point);
    // The shorter way around, since the angle jumps where a turn ends.
    turned += ((angle - last + 540) % 360) - 180;
    last = angle;
    if (Math.abs(turned) < sameAngle) return undefined;
    const items = images.map((image) => {
      const center = turnPoint({ x: image.centerX, y: image.centerY }, pivot, turned);
      return {
        ...image,
        centerX: center.x,
        centerY: center.y,
        angleDegrees: image.angleDegrees + turned,
      };
    });
    return outcome({ kind: "images", items });
  };
}
