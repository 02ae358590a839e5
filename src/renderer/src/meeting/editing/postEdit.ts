import type { Point, Stroke, StrokePoint } from "../../document/document.ts";
import { currentPage, sameValue } from "../../document/pages.ts";
import { cutEach } from "../../ink/eraserGeometry.ts";
import { createEraserTool } from "../../ink/eraserTool.ts";
import { previewColor } from "../../ink/glass.ts";
import { samplesOf } from "../../ink/pointerSamples.ts";
import { meetingLayoutScale, meetingPenWidth } from "../../ink/width.ts";
import { element } from "../../ui/element.ts";
import { onPressOutside } from "../../ui/pressOutside.ts";
import { dialogOpen } from "../dialogOpen.ts";
import { body } from "../glass/glassStroke.ts";
import { isSignature, type StrokesChange } from "../paper.ts";
import type { MeetingSurface } from "../surface.ts";
import { createEditBar, type EditTool } from "./editBar.ts";
import { createEditSteps } from "./steps.ts";

interface PostEditHost {
  surface: MeetingSurface;
  color(): string;
  cycleColor(): void;
  /** The mode has begun or ended. */
  onActive(active: boolean): void;
  noteInk(): void;
  /** Undo or Redo has put other strokes on the page. */
  onRestored(): void;
  onEraseEnd(dirty: boolean): void;
}

/** Touching up the page in view, history pages too, with the mouse and the touch screen while the boards rest. */
interface MeetingPostEdit {
  active(): boolean;
  toggle(): void;
  leave(): void;
  /** Finishes and keeps the gesture in progress. */
  lift(): void;
  /** Another page is in view: the undo steps are forgotten. */
  moved(): void;
  /** All strokes that Undo or Redo can bring back. */
  past(): Stroke[];
  /** The strokes of the page in view were changed so from outside. */
  transform(change: StrokesChange): void;
  /** Clear has taken these off the page, and Undo brings them back. */
  note(strokes: readonly Stroke[]): void;
  /** After the colour or the language changed. */
  sync(): void;
}

const keyOf = (pointerId: number) => `edit:${pointerId}`;

export function createMeetingPostEdit(host: PostEditHost): MeetingPostEdit {
  const { doc, stage, ink, view, size } = host.surface;
  const steps = createEditSteps();
  /** The pointers of the gesture, each with the way that it has erased. */
  const pointers = new Map<number, Point[]>();
  /** Where the erasers went since the page was last cut, which happens once a frame. */
  let fresh: Point[] = [];
  let frame = 0;
  let active = false;
  let tool: EditTool = "pen";
  let erasing: { dirty: boolean } | undefined;
  /** The press that only closed the popover. */
  let spent: Event | undefined;

  const hit = element("div", { id: "edit-hit", hidden: true });
  const bar = createEditBar({
    pen: () => choose("pen"),
    eraser: () => choose("eraser"),
    undo: () => travel("undo"),
    redo: () => travel("redo"),
    done: leave,
  });
  const radius = () => bar.radius() * meetingLayoutScale(size().width, size().height);
  const eraser = createEraserTool(radius);

  function sync(): void {
    bar.paint({ tool, color: host.color(), canUndo: steps.can("undo"), canRedo: steps.can("redo") });
  }

  function samplesAt(event: PointerEvent): StrokePoint[] {
    const { left, top } = hit.getBoundingClientRect();
    return samplesOf(event).map(({ clientX, clientY }) => ({
      x: clientX - left,
      y: clientY - top,
      pressure: body,
    }));
  }

  function erase(way: Point[], samples: readonly Point[]): void {
    fresh.push(...eraser.extend(way, samples));
    frame ||= requestAnimationFrame(cutPage);
  }

  function cutPage(): void {
    const page = currentPage(doc);
    const path = takeFresh();
    const left = cutEach(page.strokes, (stroke) =>
      isSignature(stroke) ? null : eraser.apply([stroke], path),
    );
    if (left) {
      page.strokes = left;
      erasing = { dirty: true };
      view.paintDry(page);
    }
    view.clearInk();
    for (const each of pointers.values()) {
      const at = each.at(-1);
      if (at) view.showEraser(at.x, at.y, radius());
    }
  }

  function takeFresh(): Point[] {
    cancelAnimationFrame(frame);
    frame = 0;
    const path = fresh;
    fresh = [];
    return path;
  }

  function begin(event: PointerEvent): void {
    if (event.button !== 0 || event === spent || dialogOpen()) return;
    host.noteInk();
    steps.open(currentPage(doc).strokes);
    pointers.set(event.pointerId, []);
    hit.setPointerCapture(event.pointerId);
    if (tool === "pen") {
      const width = meetingPenWidth(size().width, size().height);
      ink.down(keyOf(event.pointerId), samplesAt(event), previewColor(host.color()), width, "pen", [], width);
      return;
    }
    erasing ??= { dirty: false };
    move(event);
  }

  function move(event: PointerEvent): void {
    const way = pointers.get(event.pointerId);
    if (!way) return;
    if (tool === "pen") ink.move(keyOf(event.pointerId), samplesAt(event));
    else erase(way, samplesAt(event));
  }

  function end(event: PointerEvent): void {
    const way = pointers.get(event.pointerId);
    if (!way) return;
    pointers.delete(event.pointerId);
    // A cancelled pointer has no place.
    const samples = event.type === "pointerup" ? samplesAt(event) : [];
    if (tool === "pen") ink.up(keyOf(event.pointerId), samples);
    else erase(way, samples);
    if (pointers.size === 0) lift();
  }

  function endGesture(finish: (key: string) => void): void {
    takeFresh();
    for (const pointerId of pointers.keys()) finish(keyOf(pointerId));
    pointers.clear();
    const erased = erasing;
    erasing = undefined;
    if (!erased) return;
    view.clearInk();
    host.onEraseEnd(erased.dirty);
  }

  function lift(): void {
    if (frame) cutPage();
    endGesture((key) => ink.up(key, []));
    steps.close(currentPage(doc).strokes);
    sync();
  }

  function restore(strokes: Stroke[] | undefined): void {
    const page = currentPage(doc);
    if (!strokes || sameValue(strokes, page.strokes)) return;
    page.strokes = strokes;
    host.onRestored();
  }

  function travel(way: "undo" | "redo"): void {
    lift();
    restore(steps.take(way, currentPage(doc).strokes));
    sync();
  }

  function choose(next: EditTool): void {
    lift();
    if (next === "pen" && tool === "pen") host.cycleColor();
    bar.sizes.hidden = next === "pen" || !bar.sizes.hidden;
    tool = next;
    sync();
  }

  function setActive(next: boolean): void {
    active = next;
    tool = "pen";
    steps.forget();
    bar.sizes.hidden = true;
    bar.root.hidden = hit.hidden = !active;
    sync();
    host.onActive(active);
  }

  function leave(): void {
    if (!active) return;
    restore(steps.abandon());
    endGesture(ink.drop);
    setActive(false);
  }

  hit.addEventListener("pointerdown", begin);
  hit.addEventListener("pointermove", move);
  hit.addEventListener("pointerup", end);
  hit.addEventListener("pointercancel", end);
  onPressOutside(
    [bar.sizes],
    "[data-tool='eraser']",
    (event) => {
      if (!bar.sizes.hidden) spent = event;
      bar.sizes.hidden = true;
    },
    "first",
  );
  stage.append(hit);

  return {
    active: () => active,
    toggle: () => (active ? leave() : setActive(true)),
    leave,
    lift,
    moved() {
      steps.forget();
      sync();
    },
    past: steps.strokes,
    transform: steps.rewrite,
    note(strokes) {
      if (!active) return;
      steps.abandon();
      endGesture(ink.drop);
      steps.remember(strokes);
      sync();
    },
    sync,
  };
}
