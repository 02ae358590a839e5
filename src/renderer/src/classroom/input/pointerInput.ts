import type { BoardDocument, LiveStroke, Point, StrokePoint } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { currentPage } from "../../document/pages.ts";
import { stretching } from "../../document/vector.ts";
import { boardZoomScale, laidOutRect, screenToBoard } from "../../document/zoom.ts";
import { createEraserGrace } from "../../ink/eraserGrace.ts";
import type { EraserTool } from "../../ink/eraserTool.ts";
import type { LiveInk } from "../../ink/liveInk.ts";
import type { PenTool } from "../../ink/penTool.ts";
import { pointerKind, pressureOf, samplesOf } from "../../ink/pointerSamples.ts";
import type { BoardView } from "../../ink/view.ts";
import { penWidth } from "../../ink/width.ts";
import type { Tool } from "../commands.ts";
import { contactSizeAvailable, screenContactSize } from "../contactSize.ts";
import type { BoardSettings } from "../settings.ts";
import type { LaserLayer } from "./laser.ts";

/** Something that may take a pointer from its press to its release. */
export interface PointerTaker {
  /** Answers whether it takes the pointer. */
  down(event: PointerEvent): boolean;
  move(event: PointerEvent): void;
  up(event: PointerEvent): void;
}

/** The instruments, along whose edges pens run. */
export interface PenGuide {
  /** Whether the point lies on an instrument, where nothing can be written. */
  blocks(point: StrokePoint): boolean;
  /** Locks the pointer to an edge near the point, if there is one; `half` is half the ink's width. */
  begin(pointerId: number, point: StrokePoint, half: number): void;
  tracking(pointerId: number): boolean;
  follow(pointerId: number, point: StrokePoint): StrokePoint;
  end(pointerId: number): void;
}

/** The tools that may take a pointer before pen and eraser do; they join the page after the input is bound. */
export interface PointerTakers {
  /** `active` while the next drag draws a shape. */
  shape?: PointerTaker & { active(): boolean; cancel(): void };
  /** `finish` keeps what an instrument is drawing by itself; `letGo` also leaves the others where they are dragged. */
  ruler?: PenGuide & { finish(): void; letGo(): void };
}

interface PointerInputHost {
  getTool(): Tool;
  pen: PenTool;
  ink: LiveInk;
  eraser: EraserTool;
  doc: BoardDocument;
  history: Pick<BoardHistory, "remember">;
  settings: BoardSettings;
  view: BoardView;
  laser: Pick<LaserLayer, "begin" | "move" | "end" | "clear">;
  /** Also told of moves while nothing is down, for the cursor. */
  selection: PointerTaker & { clear(): void };
  takers: Readonly<PointerTakers>;
  /** On every accepted press, before it goes anywhere. */
  onBoardDown(): void;
  /** Before the place of a pointer on the board is asked for. */
  catchUp(): void;
  commitTexts(): void;
}

interface PointerInput {
  /** Paints the live layers anew with the next frame. */
  redraw(): void;
  /** Whether somebody is drawing, at the screen or on a writing board. */
  drawing(): boolean;
  /** Whether somebody drags a shape or what is selected, which another tool would end. */
  dragging(): boolean;
  /** Ends whatever the pointers are doing where they are now, and keeps what they wrote. */
  finish(): void;
  /** The same before the board moves under the pointers. Those that write go on where they are on it then. */
  letGo(): void;
  /** Drops whatever the pointers are doing, and the selection: the page under them has changed. */
  clear(): void;
  /** The board has another size, by these factors, and what the pointers are doing goes along. */
  rescale(scale: Point): void;
}

/** A touch that erases by itself: a palm, or what still touches the screen right after one has lifted. */
type AutoEraser = "palm" | "late";

/** What a pointer does from its press to its release. */
type Role =
  | { kind: "shape" | "selection" | "laser" | "pen" | "idle" }
  | { kind: "interrupted"; auto: AutoEraser | undefined }
  | { kind: "highlighter"; stroke: LiveStroke; drawn: number }
  | { kind: "eraser"; path: Point[]; auto: AutoEraser | undefined };

const writing: ReadonlySet<Role["kind"]> = new Set(["pen", "highlighter", "laser", "eraser"]);

interface Held {
  role: Role;
  /** A cancelled pointer reports no place; it ends where it was last seen. */
  last: PointerEvent;
}

/** Routes mouse, touch and screen pens on the board to what they act on. */
export function bindInput(canvas: HTMLCanvasElement, host: PointerInputHost): PointerInput {
  const { pen, ink, eraser, doc, history, settings, view, laser, selection, takers } = host;
  const held = new Map<number, Held>();
  const screenGrace = createEraserGrace();
  /** The erasers that are down at the same time share an undo step. */
  let erasing = {};
  let frame = 0;
  let wetStale = false;
  let dryStale = false;

  const roles = () => [...held.values()].map(({ role }) => role);
  const erasers = () => roles().filter((role) => role.kind === "eraser");

  function samplesAt(event: PointerEvent): StrokePoint[] {
    const { left, top } = laidOutRect(canvas);
    return samplesOf(event).map((sample) => ({
      ...screenToBoard(sample.clientX - left, sample.clientY - top),
      pressure: pressureOf(sample, settings),
    }));
  }

  /** However many pointers moved, the live layers are painted once a frame. */
  function schedulePaint(): void {
    if (frame === 0) frame = requestAnimationFrame(paintLive);
  }

  function paintLive(): void {
    frame = 0;
    if (dryStale) view.paintDry(currentPage(doc));
    dryStale = false;
    const [firstEraser] = erasers();
    if (wetStale) {
      view.clearWet();
      for (const role of roles()) if (role.kind === "highlighter") role.drawn = 0;
    } else if (firstEraser) {
      view.clearInk();
    }
    wetStale = false;
    ink.paint();
    view.paintTips();
    for (const role of roles()) {
      if (role.kind === "highlighter") role.drawn = view.syncHighlighter(role.stroke, role.drawn);
    }
    const tip = firstEraser?.path.at(-1);
    if (tip) view.showEraser(tip.x, tip.y, settings.eraserRadius);
  }

  function redraw(): void {
    wetStale = true;
    schedulePaint();
  }

  function erase(path: readonly Point[]): void {
    const page = currentPage(doc);
    const left = eraser.apply(page.strokes, path);
    if (left) {
      history.remember(doc, erasing);
      page.strokes = left;
      dryStale = true;
    }
    schedulePaint();
  }

  function startEraser(samples: readonly StrokePoint[], auto?: AutoEraser): Role {
    const path = eraser.begin(samples);
    erase(path);
    return { kind: "eraser", path, auto };
  }

  /** A large touch erases, but never beside someone who is writing. One that goes on stays what it was. */
  function autoEraser({ pointerId, width, height }: PointerEvent): AutoEraser | undefined {
    const before = held.get(pointerId)?.role;
    if (before?.kind === "interrupted") return before.auto;
    if (!contactSizeAvailable() || ink.hasLocal() || roles().some(({ kind }) => kind === "highlighter")) {
      return undefined;
    }
    if (screenContactSize(width, height) >= settings.mainScreenEraserThreshold) return "palm";
    return screenGrace.active() ? "late" : undefined;
  }

  /** The samples along an instrument's edge, or null where an instrument lies in the way. */
  function guided(pointerId: number, samples: StrokePoint[], size: number): StrokePoint[] | null {
    const first = samples[0]!;
    if (takers.ruler?.blocks(first)) return null;
    takers.ruler?.begin(pointerId, first, penWidth(size, first.pressure) / boardZoomScale() / 2);
    return follow(pointerId, samples);
  }

  function follow(pointerId: number, samples: StrokePoint[]): StrokePoint[] {
    const { ruler } = takers;
    if (!ruler?.tracking(pointerId)) return samples;
    return samples.map((sample) => ruler.follow(pointerId, sample));
  }

  /** Decides what the pointer does until it lifts; null leaves it alone. */
  function roleOf(event: PointerEvent): Role | null {
    const { pointerId } = event;
    const tool = host.getTool();
    if (takers.shape?.down(event)) return { kind: "shape" };
    if (tool === "select") return selection.down(event) ? { kind: "selection" } : null;
    const samples = samplesAt(event);
    if (tool === "eraser") return startEraser(samples);

    if (settings.inkTool === "laser") {
      laser.begin(pointerId, event.clientX, event.clientY);
      return { kind: "laser" };
    }
    if (event.pointerType === "touch") {
      if (erasers().some(({ auto }) => auto)) return { kind: "idle" };
      const auto = autoEraser(event);
      if (auto) return startEraser(samples, auto);
    }
    const kind = pointerKind(event);
    if (settings.inkTool === "highlighter") {
      const { highlighterColor, highlighterSize } = settings;
      const stroke = pen.begin(pointerId, kind, highlighterColor, highlighterSize, samples, "highlighter");
      schedulePaint();
      return { kind: "highlighter", stroke, drawn: 0 };
    }
    const { color, size } = activePen(settings, event);
    const start = guided(pointerId, samples, size);
    if (!start) return null;
    // A tip would leave the edge, and make the line look shorter than the instrument reads.
    const nib = takers.ruler?.tracking(pointerId) ? "blunt" : undefined;
    ink.down(String(pointerId), start, color, size, kind, [], 0, nib);
    return { kind: "pen" };
  }

  function press(event: PointerEvent): void {
    if (!isDrawingButton(event)) return;
    host.commitTexts();
    host.onBoardDown();
    const role = roleOf(event);
    if (!role) return;
    held.set(event.pointerId, { role, last: event });
    canvas.setPointerCapture(event.pointerId);
  }

  function move(event: PointerEvent): void {
    const { pointerId } = event;
    const pointer = held.get(pointerId);
    if (!pointer) {
      selection.move(event);
      return;
    }
    pointer.last = event;
    const { role } = pointer;
    switch (role.kind) {
      case "interrupted":
        pointer.role = roleOf(event) ?? { kind: "idle" };
        break;
      case "shape":
        takers.shape?.move(event);
        break;
      case "selection":
        selection.move(event);
        break;
      case "laser":
        laser.move(pointerId, event.clientX, event.clientY);
        break;
      case "pen":
        ink.move(String(pointerId), follow(pointerId, samplesAt(event)));
        break;
      case "highlighter":
        pen.extend(pointerId, role.stroke, samplesAt(event), false);
        schedulePaint();
        break;
      case "eraser":
        erase(eraser.extend(role.path, samplesAt(event)));
    }
  }

  function release(event: PointerEvent): void {
    const { pointerId } = event;
    const pointer = held.get(pointerId);
    if (!pointer) return;
    held.delete(pointerId);
    const { role, last } = pointer;
    const lifted = event.type === "pointerup";
    const end = lifted ? event : last;
    const samples = lifted ? samplesAt(event) : [];
    switch (role.kind) {
      case "shape":
        takers.shape?.up(end);
        break;
      case "selection":
        selection.up(end);
        break;
      case "laser":
        laser.end(pointerId, end.clientX, end.clientY);
        break;
      case "pen":
        ink.up(String(pointerId), follow(pointerId, samples));
        takers.ruler?.end(pointerId);
        break;
      case "highlighter":
        finishHighlighter(pointerId, role.stroke, samples);
        break;
      case "eraser":
        erase(eraser.extend(role.path, samples));
        if (role.auto === "palm") screenGrace.arm();
        if (erasers().length === 0) erasing = {};
        redraw();
    }
  }

  function finishHighlighter(pointerId: number, stroke: LiveStroke, samples: StrokePoint[]): void {
    pen.extend(pointerId, stroke, samples, true);
    pen.end(pointerId);
    if (stroke.points.length > 0) {
      history.remember(doc);
      currentPage(doc).strokes.push(stroke);
      view.commitHighlighter(stroke);
    }
    redraw();
  }

  function clear(): void {
    for (const pointerId of held.keys()) takers.ruler?.end(pointerId);
    held.clear();
    erasing = {};
    ink.clear();
    pen.clear();
    laser.clear();
    takers.shape?.cancel();
    selection.clear();
    redraw();
  }

  function interrupt(): void {
    for (const [pointerId, { role, last }] of [...held]) {
      // It has not moved since the last time.
      if (role.kind === "interrupted") continue;
      release(last);
      const auto = role.kind === "eraser" ? role.auto : undefined;
      if (writing.has(role.kind)) held.set(pointerId, { role: { kind: "interrupted", auto }, last });
    }
  }

  const onBoard = (act: (event: PointerEvent) => void) => (event: PointerEvent) => {
    host.catchUp();
    act(event);
  };
  canvas.addEventListener("pointerdown", onBoard(press));
  canvas.addEventListener("pointermove", onBoard(move));
  for (const type of ["pointerup", "pointercancel", "lostpointercapture"] as const) {
    canvas.addEventListener(type, onBoard(release));
  }
  canvas.addEventListener("contextmenu", (event) => event.preventDefault());
  // A pen that lifted leaves its place with the next paint; the others need not be painted anew.
  ink.setPainter(schedulePaint, schedulePaint);

  return {
    redraw,
    drawing: () => held.size > 0 || ink.any(),
    dragging: () => roles().some(({ kind }) => kind === "shape" || kind === "selection"),
    finish() {
      interrupt();
      held.clear();
      ink.finish();
      takers.ruler?.finish();
    },
    letGo() {
      interrupt();
      takers.ruler?.letGo();
    },
    clear,
    rescale(scale) {
      const move = stretching(scale);
      ink.carry(move);
      for (const [pointerId, { role, last }] of [...held]) {
        if (role.kind === "selection") release(last);
        if (role.kind === "highlighter") pen.carry(pointerId, move);
        // What it erases next begins there.
        if (role.kind === "eraser") role.path.push(move(role.path.at(-1)!));
      }
    },
  };
}

function isDrawingButton({ pointerType, button }: PointerEvent): boolean {
  return pointerType !== "mouse" || button === 0;
}

/** A press with a broad tip writes with the thick pen. */
function activePen(settings: BoardSettings, event: PointerEvent): { color: string; size: number } {
  const { dualPenEnabled, thickPenThreshold, penColor, penSize, largePenColor, largePenWidth } = settings;
  const thick =
    contactSizeAvailable() &&
    dualPenEnabled &&
    pointerKind(event) !== "mouse" &&
    thickPenThreshold !== null &&
    thickPenThreshold > 0 &&
    screenContactSize(event.width, event.height) >= thickPenThreshold;
  return thick ? { color: largePenColor, size: largePenWidth } : { color: penColor, size: penSize };
}
