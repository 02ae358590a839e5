/*
 * Takes pen, touch and mouse on the sub-board and turns them into strokes or rubs on the page in
 * view. Three canvases share the work: the background, the committed ink, and on top whatever the
 * one running contact draws. A press makes the contact, moves advance it and schedule a paint, and
 * the release commits it and clears the top canvas. Committed ink is redrawn in full only when
 * marked stale, so a growing stroke costs little. Changes reach the document through the content,
 * with the contact itself as the mark of one undo step.
 */
import { paintGround } from "../../document/background.ts";
import { boardTone } from "../../document/color.ts";
import type { LiveStroke, Point, Stroke, StrokePoint } from "../../document/document.ts";
import { sizeBitmap } from "../../document/zoom.ts";
import { drawUnzoomed } from "../../ink/drawStroke.ts";
import { createEraserTool } from "../../ink/eraserTool.ts";
import { createPenTool } from "../../ink/penTool.ts";
import { pointerKind, pressureOf, samplesOf } from "../../ink/pointerSamples.ts";
import { element } from "../../ui/element.ts";
import type { BoardSettings } from "../settings.ts";
import type { SubContent } from "./content.ts";

interface InkAreaHost {
  content: SubContent;
  settings: Readonly<BoardSettings>;
  erasing(): boolean;
  /** A stroke or a rub has changed the page. */
  changed(): void;
}

/** The sub-board's canvases and the one contact that writes or rubs on them. The board's zoom doesn't thin its ink. */
interface InkArea {
  root: HTMLElement;
  paint(): void;
  /** Ends the stroke or rub in progress where it is now, and keeps it. */
  finish(): void;
  /** Drops it: the document under it has changed. */
  drop(): void;
}

/**
 * The shape tells what the contact does: one with a stroke writes, one with a path rubs. It is
 * fixed at the press, and the object is changed in place, because its identity joins all changes
 * of a rub into one undo step.
 */
type Contact = { pointerId: number } & ({ stroke: LiveStroke; newest: StrokePoint[] } | { path: Point[] });

function inkChoice(settings: Readonly<BoardSettings>) {
  // The sub-board has no laser; while the main board holds it, the ink tool used before it writes
  // here.
  const tool = settings.inkTool === "laser" ? settings.inkBeforeLaser : settings.inkTool;
  return tool === "highlighter"
    ? { kind: tool, color: settings.highlighterColor, size: settings.highlighterSize }
    : { kind: tool, color: settings.penColor, size: settings.penSize };
}

function paintStroke(surface: CanvasRenderingContext2D, stroke: Stroke): void {
  if (stroke.kind !== "laser" && stroke.points.length > 0) drawUnzoomed(surface, stroke);
}

export function createInkArea({ content, settings, erasing, changed }: InkAreaHost): InkArea {
  const [ground, dry, live] = [element("canvas"), element("canvas", { class: "dry" }), element("canvas")];
  const root = element("div", { class: "sub-board-ink" }, ground, dry, live);
  const pen = createPenTool();
  const eraser = createEraserTool(() => settings.eraserRadius);
  let contact: Contact | undefined;
  // Id of the paint that is due, or 0 for none; real ids are never 0.
  let frame = 0;
  let dryStale = false;

  /** The canvas empty, as large as the sub-board, to be drawn on in dip. */
  function cleared(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
    const { width, height } = content.board();
    const ratio = sizeBitmap(canvas, width, height);
    // The width on screen is worked back from the bitmap, so both keep to the same ratio: a bitmap
    // 1500 wide at ratio 1.5 shows 1000 wide.
    canvas.style.width = `${canvas.width / ratio}px`;
    const surface = canvas.getContext("2d")!;
    // Also drops the earlier transform, or the scale below would multiply with each paint.
    surface.reset();
    surface.scale(ratio, ratio);
    return surface;
  }

  function paintBackground(): void {
    const { width, height } = content.board();
    const surface = cleared(ground);
    const tone = boardTone(settings.boardColor);
    paintGround(surface, width, height, settings.boardGrid, tone);
    root.classList.toggle("light", tone.light);
  }

  function paintInk(): void {
    // A direct call makes a scheduled paint needless.
    cancelAnimationFrame(frame);
    frame = 0;
    if (dryStale) {
      const surface = cleared(dry);
      for (const stroke of content.strokes()) paintStroke(surface, stroke);
      dryStale = false;
    }
    const surface = cleared(live);
    if (!contact) return;
    if ("stroke" in contact) {
      // The curve trails its newest sample; running it on to there keeps the ink at the pen's tip.
      const { pointerId, stroke, newest } = contact;
      paintStroke(surface, { ...stroke, points: pen.preview(pointerId, stroke.points, newest) });
    } else {
      const { x, y } = contact.path.at(-1)!;
      // The rubber shows as a disc at the newest point of its path, at least 1 in radius.
      surface.fillStyle = "#eeeeee";
      surface.arc(x, y, Math.max(1, settings.eraserRadius), 0, 2 * Math.PI);
      surface.fill();
    }
  }

  function schedulePaint(): void {
    // Several moves before the next frame share one paint.
    frame ||= requestAnimationFrame(paintInk);
  }

  function samplesAt(event: PointerEvent): StrokePoint[] {
    // Measured for each event, since the panel can move and change its size. Points count from the
    // canvas's corner.
    const { left, top } = root.getBoundingClientRect();
    return samplesOf(event).map((sample) => ({
      x: sample.clientX - left,
      y: sample.clientY - top,
      pressure: pressureOf(sample, settings),
    }));
  }

  function rub(gesture: Contact, path: readonly Point[]): void {
    const left = eraser.apply(content.strokes(), path);
    // Without a result nothing is written, so a rub that changes nothing leaves no undo step.
    if (!left) return;
    content.change(left, gesture);
    dryStale = true;
    changed();
  }

  function advance(moving: Contact, samples: StrokePoint[], flush: boolean): void {
    if ("stroke" in moving) {
      pen.extend(moving.pointerId, moving.stroke, samples, flush);
      // Replaced, not added to: only the last sample of this batch leads the preview on, and an
      // empty batch leaves none.
      moving.newest = samples.slice(-1);
    } else {
      rub(moving, eraser.extend(moving.path, samples));
    }
    schedulePaint();
  }

  function drop(): void {
    if (!contact) return;
    pen.clear();
    contact = undefined;
    // Paints at once: this clears the top canvas and, after a rub, brings the committed ink up to
    // date.
    paintInk();
  }

  function finish(samples: StrokePoint[] = []): void {
    if (!contact) return;
    // The flush comes before the commit, so that the last samples belong to the stroke that is
    // kept.
    advance(contact, samples, true);
    if ("stroke" in contact && contact.stroke.points.length > 0) {
      content.change([...content.strokes(), contact.stroke], contact);
      // The new stroke is the last on the page, so painting it over the others is enough. The
      // context still has the scale that the last full paint gave it.
      paintStroke(dry.getContext("2d")!, contact.stroke);
      changed();
    }
    drop();
  }

  function press(event: PointerEvent): void {
    if (event.button !== 0) return;
    event.preventDefault();
    // A palm beside the pen.
    if (contact) return;
    const { pointerId } = event;
    root.setPointerCapture(pointerId);
    const samples = samplesAt(event);
    if (erasing()) {
      contact = { pointerId, path: eraser.begin(samples) };
      // A tap rubs too, without waiting for a move.
      rub(contact, contact.path);
    } else {
      const { color, size, kind } = inkChoice(settings);
      contact = {
        pointerId,
        stroke: pen.begin(pointerId, pointerKind(event), color, size, samples, kind),
        newest: [],
      };
    }
    schedulePaint();
  }

  function release(event: PointerEvent): void {
    // After a pointerup the lost capture arrives here as well; the contact is gone by then, so the
    // second call does nothing.
    if (contact?.pointerId !== event.pointerId) return;
    // A cancelled pointer reports no place; it ends where it was last seen.
    finish(event.type === "pointerup" ? samplesAt(event) : []);
  }

  function paint(): void {
    paintBackground();
    dryStale = true;
    paintInk();
  }

  root.addEventListener("pointerdown", press);
  root.addEventListener("pointermove", (event) => {
    if (contact?.pointerId === event.pointerId) advance(contact, samplesAt(event), false);
  });
  for (const type of ["pointerup", "pointercancel", "lostpointercapture"] as const) {
    root.addEventListener(type, release);
  }
  // A restored canvas comes back empty; one paint fills all three again.
  for (const canvas of [ground, dry]) canvas.addEventListener("contextrestored", paint);
  // Wrapped, so that nothing a caller passes is taken for samples.
  return { root, paint, finish: () => finish(), drop };
}
