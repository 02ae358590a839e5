import type { Stroke } from "../board/document.ts";
import { applyBoardTransform, boardTransform, clearBoard, type Surface } from "../board/zoom.ts";
import { inkBox, overlap, pixelsUnder } from "./inkBox.ts";

/** A picture below the strokes, stretched over a size in dip. */
export interface Backdrop {
  picture: CanvasImageSource;
  width: number;
  height: number;
}

/**
 * A full-window layer of finished strokes. It knows what it shows, so that an eraser or an undo on a full page
 * costs only the strokes around what changed.
 */
export interface StrokeLayer {
  show(strokes: readonly Stroke[], backdrop?: Backdrop): void;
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

/** From so many changed strokes on, everything is painted anew. */
const manyChanges = 100;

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
  paint: (surface: Surface, stroke: Stroke) => void,
): StrokeLayer {
  const surface = canvas.getContext("2d")!;
  const scratchSurface = scratch.getContext("2d")!;
  let shown: Shown | undefined;

  function paintOn(target: Surface, strokes: readonly Stroke[], backdrop: Backdrop | undefined): void {
    if (backdrop) target.drawImage(backdrop.picture, 0, 0, backdrop.width, backdrop.height);
    for (const stroke of strokes) paint(target, stroke);
  }

  function paintWhole({ strokes, backdrop }: Shown): void {
    clearBoard(surface, canvas);
    paintOn(surface, strokes, backdrop);
  }

  /**
   * Replaces the picture around the changed strokes. Whole strokes are painted aside and cut out there, since
   * soft edges painted through a clip differ a little from the rest of the stroke.
   */
  function mend({ strokes, backdrop }: Shown, changed: readonly Stroke[]): void {
    const places = changed.map(inkBox);
    const touched = strokes.filter((stroke) => places.some((place) => overlap(place, inkBox(stroke))));
    if (scratch.width !== canvas.width) scratch.width = canvas.width;
    if (scratch.height !== canvas.height) scratch.height = canvas.height;
    clearBoard(scratchSurface, scratch);
    paintOn(scratchSurface, touched, backdrop);
    surface.resetTransform();
    for (const place of places) {
      const { x, y, w, h } = pixelsUnder(place);
      surface.clearRect(x, y, w, h);
      surface.drawImage(scratch, x, y, w, h, x, y, w, h);
    }
    applyBoardTransform(surface);
  }

  canvas.addEventListener("contextrestored", () => {
    if (shown) paintWhole(shown);
  });

  return {
    show(strokes, backdrop) {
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
      const changed = shown && sameGround ? difference(shown.strokes, next.strokes) : undefined;
      shown = next;
      if (!changed || changed.length > manyChanges) paintWhole(next);
      else if (changed.length > 0) mend(next, changed);
    },

    add(stroke) {
      applyBoardTransform(surface);
      paint(surface, stroke);
      shown?.strokes.push(stroke);
    },

    forget() {
      shown = undefined;
    },
  };
}
