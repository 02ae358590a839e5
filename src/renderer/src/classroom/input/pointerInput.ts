import type { BoardDocument, LiveStroke, Point, StrokePoint } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { currentPage } from "../../document/pages.ts";
import { stretching } from "../../document/vector.ts";
import { boardZoomScale, laidOutRect, screenToBoard } from "../../document/zoom.ts";
import type { EraserTool } from "../../ink/eraserTool.ts";
import type { LiveInk } from "../../ink/liveInk.ts";
import { type ContactKind, createPensAndHands } from "../../ink/pensAndHands.ts";
import type { PenTool } from "../../ink/penTool.ts";
import { pointerKind, pressureOf, samplesOf } from "../../ink/pointerSamples.ts";
import type { BoardView } from "../../ink/view.ts";
import { penWidth } from "../../ink/width.ts";
import type { Tool } from "../commands.ts";
import { contactSizeAvailable, screenContactKind, screenContactSize } from "../contactSize.ts";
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

/** What a pointer does from its press to its release. */
type Role =
  | { kind: "undecided" | "shape" | "selection" | "laser" | "pen" | "idle" | "interrupted" }
  | { kind: "highlighter"; stroke: LiveStroke; drawn: number }
  | { kind: "eraser"; path: Point[] };

const writing: ReadonlySet<Role["kind"]> = new Set(["pen", "highlighter", "laser", "eraser"]);

interface Held {
  role: Role;
  /** Its ink goes again if it turns out to be a finger's. */
  draft: boolean;
  /** A hand, which erases whatever the pen is set to. */
  wipes: boolean;
  /** A cancelled pointer reports no place; it ends where it was last seen. */
  last: PointerEvent;
}

/** Routes mouse, touch and screen pens on the board to what they act on. */
export function bindInput(canvas: HTMLCanvasElement, host: PointerInputHost): PointerInput {
  const { pen, ink, eraser, doc, history, settings, view, laser, selection, takers } = host;
  const held = new Map<number, Held>();
  const hands = createPensAndHands<PointerEvent>({
    // A px of the screen is taken for a mm.
    print({ clientX: x, clientY: y, width, height, pointerType }) {
      const known = pointerType === "pen" || screenContactSize(width, height) > 0;
      return { x, y, width: known ? width : 0, height: known ? height : 0 };
    },
    sizeOf(thickness, event) {
      const points = host.getTool() === "pen" && settings.inkTool === "laser";
      const size = points ? "pen" : screenContactKind(thickness, event, settings);
      // Only ink can be a draft.
      return size === "fine" && host.getTool() !== "pen" ? "pen" : size;
    },
    become,
  });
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

  function startEraser(samples: readonly StrokePoint[]): Role {
    const path = eraser.begin(samples);
    erase(path);
    return { kind: "eraser", path };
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
  function roleOf(event: PointerEvent, wipes: boolean): Role | null {
    const { pointerId } = event;
    const tool = host.getTool();
    // A hand draws no shape, and selects nothing.
    if (wipes && (tool === "select" || takers.shape?.active())) return { kind: "idle" };
    if (takers.shape?.down(event)) return { kind: "shape" };
    if (tool === "select") return selection.down(event) ? { kind: "selection" } : null;
    const samples = samplesAt(event);
    if (tool === "eraser" || wipes) return startEraser(samples);

    if (settings.inkTool === "laser") {
      laser.begin(pointerId, event.clientX, event.clientY);
      return { kind: "laser" };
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
    const { pointerId } = event;
    held.set(pointerId, { role: { kind: "undecided" }, draft: false, wipes: false, last: event });
    hands.forget(String(pointerId));
    hands.follow(String(pointerId), 0, event);
    // A tap that shows to be one at its end may open a text, and the browser's mouse events would select a word there.
    const undecided = held.get(pointerId)?.role.kind === "undecided";
    if (undecided && host.getTool() === "select") event.preventDefault();
  }

  /** It has shown what it is, and does so from its press on. */
  function become(key: string, kind: ContactKind, way: readonly PointerEvent[]): void {
    const pointerId = Number(key);
    const pointer = held.get(pointerId);
    if (!pointer || (kind === "draft" && (host.getTool() !== "pen" || takers.shape?.active()))) return;
    const { draft } = pointer;
    pointer.draft = kind === "draft";
    // What the draft has written stays.
    if (draft && kind === "pen") return;
    if (draft) takeBack(pointerId, pointer);
    if (kind === "undecided") return;
    if (kind === "resting") {
      end(pointerId, pointer);
      pointer.role = { kind: "idle" };
      return;
    }
    const [first, ...more] = way as [PointerEvent, ...PointerEvent[]];
    host.commitTexts();
    host.onBoardDown();
    pointer.wipes = kind === "eraser";
    const role = roleOf(first, pointer.wipes);
    if (!role) {
      held.delete(pointerId);
      return;
    }
    pointer.role = role;
    // The browser itself leaves every finger to what it has pressed.
    if (first.pointerType !== "touch") canvas.setPointerCapture(pointerId);
    for (const event of more) go(event, pointer);
  }

  /** What it wrote leaves no trace. */
  function takeBack(pointerId: number, pointer: Held): void {
    ink.drop(String(pointerId));
    takers.ruler?.end(pointerId);
    pen.end(pointerId);
    pointer.role = { kind: "undecided" };
    redraw();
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
    hands.follow(String(pointerId), 0, event);
    // What has just begun has gone its whole way.
    if (pointer.role === role) go(event, pointer);
  }

  function go(event: PointerEvent, pointer: Held): void {
    const { pointerId } = event;
    const { role } = pointer;
    switch (role.kind) {
      case "interrupted":
        pointer.role = roleOf(event, pointer.wipes) ?? { kind: "idle" };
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
    const key = String(pointerId);
    const lifted = event.type === "pointerup";
    if (held.has(pointerId) && lifted) hands.lift(key);
    hands.forget(key);
    const pointer = held.get(pointerId);
    if (!pointer) return;
    held.delete(pointerId);
    end(pointerId, pointer, lifted ? event : undefined);
  }

  /** Ends what the pointer does, where it lifts or was seen last. */
  function end(pointerId: number, { role, last }: Held, lift?: PointerEvent): void {
    const samples = lift ? samplesAt(lift) : [];
    const { clientX, clientY } = lift ?? last;
    switch (role.kind) {
      case "shape":
        takers.shape?.up(lift ?? last);
        break;
      case "selection":
        selection.up(lift ?? last);
        break;
      case "laser":
        laser.end(pointerId, clientX, clientY);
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
    for (const [pointerId, pointer] of [...held]) {
      hands.restart(String(pointerId));
      const { kind } = pointer.role;
      // It has not moved since the last time.
      if (kind === "interrupted" || kind === "undecided") continue;
      held.delete(pointerId);
      end(pointerId, pointer);
      if (writing.has(kind)) held.set(pointerId, { ...pointer, role: { kind: "interrupted" } });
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
