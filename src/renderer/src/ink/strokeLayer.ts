import type { Stroke } from "../document/document.ts";
import type { Bounds } from "../document/rotatedBox.ts";
import { createStillLayer } from "../document/stillLayer.ts";
import {
  applyBoardTransform,
  boardTransform,
  clearBoard,
  pixelsUnder,
  type Surface,
} from "../document/zoom.ts";
import { around, inkParts, overlap } from "./inkBox.ts";

/** A picture below the strokes, stretched over a size in dip. */
interface Backdrop {
  picture: ImageBitmap;
  width: number;
  height: number;
}

/**
 * A full-window layer of finished strokes. It knows what it shows, so that an eraser or an undo on a full page
 * costs only the strokes around what changed.
 */
interface StrokeLayer {
  show(strokes: readonly Stroke[], backdrop?: Backdrop): void;
  /** The same for another page: a very full one appears over some frames instead of holding one up. */
  turnTo(strokes: readonly Stroke[], backdrop?: Backdrop): void;
  /** Paints one more stroke on top. */
  add(stroke: Stroke): void;
  /** After the bitmap was cleared. */
  forget(): void;
}

interface Shown {
  strokes: Stroke[];
  backdrop: Backdrop | undefined;
  /** The board transform that it was painted with. */
  transform: string;
}

/** More changed places than this are mended as one. */
const manyPlaces = 1000;

/** Time in ms that the strokes of a page that appears may take of one frame. */
const frameShare = 6;

/** The strokes that only one of the lists has; none when the others changed their order. */
function difference(before: readonly Stroke[], after: readonly Stroke[]): Stroke[] | undefined {
  const old = new Set(before);
  const now = new Set(after);
  const stayed = before.filter((stroke) => now.has(stroke));
  const kept = after.filter((stroke) => old.has(stroke));
  if (kept.some((stroke, index) => stroke !== stayed[index])) return undefined;
  return [...before.filter((stroke) => !now.has(stroke)), ...after.filter((stroke) => !old.has(stroke))];
}

/** Layers may share the scratch canvas. */
export function createStrokeLayer(
  canvas: HTMLCanvasElement,
  scratch: OffscreenCanvas,
  paint: (surface: Surface, stroke: Stroke, places?: readonly Bounds[]) => void,
): StrokeLayer {
  const surface = canvas.getContext("2d")!;
  const scratchSurface = scratch.getContext("2d")!;
  const still = createStillLayer(canvas);
  let shown: Shown | undefined;
  /** How many of its strokes are painted. */
  let painted = 0;
  let frame = 0;

  function paintBackdrop(target: Surface, { picture, width, height }: Backdrop): void {
    // The small copy that stands in while a slide is decoded. Smoothing it well would take longer than a frame.
    if (picture.width < canvas.width / 4) target.imageSmoothingQuality = "low";
    target.drawImage(picture, 0, 0, width, height);
    target.imageSmoothingQuality = "high";
  }

  function paintRest(until = Number.POSITIVE_INFINITY): void {
    cancelAnimationFrame(frame);
    const strokes = shown?.strokes ?? [];
    while (painted < strokes.length && performance.now() < until) {
      const stroke = strokes[painted++]!;
      paint(surface, stroke);
      for (const part of inkParts(stroke)) still.update(part);
    }
    if (painted < strokes.length) frame = requestAnimationFrame(paintSome);
  }

  function paintSome(): void {
    paintRest(performance.now() + frameShare);
  }

  function begin(next: Shown): void {
    shown = next;
    painted = 0;
    clearBoard(surface, canvas);
    still.clear();
    const { backdrop } = next;
    if (!backdrop) return;
    paintBackdrop(surface, backdrop);
    still.update({ x: 0, y: 0, w: backdrop.width, h: backdrop.height });
  }

  /**
   * Replaces the picture around the changed strokes. Whole strokes are painted aside and cut out there, since
   * soft edges painted through a clip differ a little from the rest of the stroke.
   */
  function mend({ strokes, backdrop }: Shown, changed: readonly Stroke[]): void {
    const parts = changed.flatMap(inkParts);
    const places = parts.length > manyPlaces ? [around(parts)] : parts;
    if (scratch.width !== canvas.width) scratch.width = canvas.width;
    if (scratch.height !== canvas.height) scratch.height = canvas.height;
    clearBoard(scratchSurface, scratch);
    if (backdrop) paintBackdrop(scratchSurface, backdrop);
    for (const stroke of strokes) {
      const touched = inkParts(stroke).filter((part) => places.some((place) => overlap(place, part)));
      if (touched.length > 0) paint(scratchSurface, stroke, touched);
    }
    surface.resetTransform();
    for (const place of places) {
      const { x, y, w, h } = pixelsUnder(place);
      surface.clearRect(x, y, w, h);
      surface.drawImage(scratch, x, y, w, h, x, y, w, h);
      still.update(place);
    }
    applyBoardTransform(surface);
  }

  function change(strokes: readonly Stroke[], backdrop: Backdrop | undefined, turning: boolean): void {
    const next: Shown = {
      strokes: [...strokes],
      backdrop,
      transform: Object.values(boardTransform()).join(),
    };
    const sameGround =
      shown?.transform === next.transform &&
      shown.backdrop?.picture === backdrop?.picture &&
      shown.backdrop?.width === backdrop?.width &&
      shown.backdrop?.height === backdrop?.height;
    const before = shown?.strokes ?? [];
    const changed = sameGround ? difference(before, strokes) : undefined;
    if (changed?.length === 0) return;
    const allNew = changed?.length === before.length + strokes.length;
    // A page of which something stays must not blink.
    if (changed && !(turning && allNew)) {
      paintRest();
      shown = next;
      painted = strokes.length;
      mend(next, changed);
    } else {
      begin(next);
      if (turning) paintSome();
      else paintRest();
    }
  }

  canvas.addEventListener("contextrestored", () => {
    if (!shown) return;
    begin(shown);
    paintRest();
  });

  return {
    show: (strokes, backdrop) => change(strokes, backdrop, false),
    turnTo: (strokes, backdrop) => change(strokes, backdrop, true),

    add(stroke) {
      applyBoardTransform(surface);
      shown?.strokes.push(stroke);
      paintRest();
    },

    forget() {
      shown = undefined;
      still.clear();
    },
  };
}
