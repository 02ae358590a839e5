import type { Stroke } from "../../document/document.ts";
import type { Bounds } from "../../document/rotatedBox.ts";
import { boardPixelRatio, boardTransform } from "../../document/zoom.ts";
import { drawHighlighter, drawStroke } from "../../ink/drawStroke.ts";
import { element } from "../../ui/element.ts";

/** So many points are painted anew within a frame, also on a slow machine. */
const quickPoints = 8000;

/**
 * Strokes in the hand. They are painted once on a surface of their own, which then moves with the hand: painting
 * thousands of strokes takes much longer than a frame.
 */
export interface CarriedInk {
  /** What is shown here now and must not be painted on the board meanwhile. */
  strokes(): ReadonlySet<Stroke>;
  /** Shows strokes as they lie on the board, within their frame's box. */
  lift(strokes: readonly Stroke[], box: Bounds): void;
  /** Fits the ink into another box. Where its size changed, `reshaped` gives strokes to paint anew if that is quick. */
  fit(box: Bounds, reshaped: () => readonly Stroke[]): void;
  drop(): void;
}

type Transform = ReturnType<typeof boardTransform>;

/** `above` is the layer that the ink lies under. */
export function createCarriedInk(above: HTMLElement): CarriedInk {
  const canvas = element("canvas", { class: "carried-ink", hidden: true });
  const surface = canvas.getContext("2d")!;
  above.before(canvas);
  let carried: ReadonlySet<Stroke> = new Set();
  let quick = true;
  /** What the bitmap holds: a box of the board, with its upper left device pixel. */
  let painted: { box: Bounds; transform: Transform; left: number; top: number } | undefined;

  function paint(strokes: readonly Stroke[], box: Bounds): void {
    const transform = boardTransform();
    const { scale, x, y } = transform;
    // Ink farther from the window than the window is large cannot be dragged into it at once.
    const width = window.innerWidth * boardPixelRatio();
    const height = window.innerHeight * boardPixelRatio();
    const left = Math.max(-width, Math.floor(x + box.x * scale));
    const top = Math.max(-height, Math.floor(y + box.y * scale));
    const right = Math.min(2 * width, Math.ceil(x + (box.x + box.w) * scale));
    const bottom = Math.min(2 * height, Math.ceil(y + (box.y + box.h) * scale));
    surface.resetTransform();
    surface.clearRect(0, 0, canvas.width, canvas.height);
    // A new bitmap costs more than many paints, so it only grows.
    if (canvas.width < right - left) canvas.width = right - left;
    if (canvas.height < bottom - top) canvas.height = bottom - top;
    canvas.style.width = `${canvas.width / boardPixelRatio()}px`;
    surface.setTransform(scale, 0, 0, scale, x - left, y - top);
    for (const stroke of strokes) if (stroke.kind === "highlighter") drawHighlighter(surface, stroke);
    for (const stroke of strokes) if (stroke.kind !== "highlighter") drawStroke(surface, stroke);
    painted = { box, transform, left, top };
  }

  /** Puts the bitmap where its box has become this one, also when the board was zoomed since. */
  function place(box: Bounds): void {
    if (!painted) return;
    const { transform: then, left, top } = painted;
    const now = boardTransform();
    const ratio = boardPixelRatio();
    const scaleX = (now.scale * box.w) / (then.scale * painted.box.w);
    const scaleY = (now.scale * box.h) / (then.scale * painted.box.h);
    // Whole device pixels keep the ink sharp.
    const x = Math.round(now.x + now.scale * box.x - scaleX * (then.x + then.scale * painted.box.x - left));
    const y = Math.round(now.y + now.scale * box.y - scaleY * (then.y + then.scale * painted.box.y - top));
    canvas.style.transform = `matrix(${scaleX}, 0, 0, ${scaleY}, ${x / ratio}, ${y / ratio})`;
  }

  return {
    strokes: () => carried,
    lift(strokes, box) {
      carried = new Set(strokes);
      quick = strokes.reduce((count, { points }) => count + points.length, 0) <= quickPoints;
      paint(strokes, box);
      place(box);
      canvas.hidden = false;
    },
    fit(box, reshaped) {
      const sameSize = painted && Math.abs(painted.box.w - box.w) + Math.abs(painted.box.h - box.h) < 1e-6;
      if (quick && !sameSize) paint(reshaped(), box);
      place(box);
    },
    drop() {
      carried = new Set();
      canvas.hidden = true;
      // A bitmap of the window's size is too much to keep for nothing.
      canvas.width = canvas.height = 1;
    },
  };
}
