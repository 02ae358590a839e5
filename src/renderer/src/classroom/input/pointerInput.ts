import type { BoardDocument, LiveStroke, Point, StrokePoint } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { currentPage } from "../../document/pages.ts";
import { stretching } from "../../document/vector.ts";
import { boardZoomScale, laidOutRect, screenToBoard } from "../../document/zoom.ts";
import { createEraserTool } from "../../ink/eraserTool.ts";
import type { LiveInk } from "../../ink/liveInk.ts";
import type { PenTool } from "../../ink/penTool.ts";
import { pointerKind, pressureOf, samplesOf } from "../../ink/pointerSamples.ts";
import type { BoardView } from "../../ink/view.ts";
import { penWidth } from "../../ink/width.ts";
import type { Tool } from "../commands.ts";
import { screenContactSize } from "../contactSize.ts";
import type { BoardSettings } from "../settings.ts";
import { createEraserGesture, type Eraser } from "./eraserGesture.ts";
import type { LaserLayer } from "./laser.ts";
import { watchPointers } from "./pointers.ts";

/** Something that may take a pointer from its press to its release. */
export interface PointerTaker {
  /** Answers whether it takes the pointer. */
  down(event: PointerEvent): boolean;
  move(event: PointerEvent): void;
  up(event: PointerEvent): void;
  /** It should not have taken the pointer, and leaves everything as it was before. */
  cancel(): void;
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
  /** `active` from the choice of a shape until it is drawn. */
  shape?: PointerTaker & { active(): boolean; isDragging(): boolean };
  /** `finish` keeps what an instrument is drawing by itself; `letGo` also leaves the others where they are dragged. */
  ruler?: PenGuide & { finish(): void; letGo(): void };
}

interface PointerInputHost {
  getTool(): Tool;
  pen: PenTool;
  ink: LiveInk;
  doc: BoardDocument;
  history: Pick<BoardHistory, "remember" | "forget">;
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

interface Wiping extends Eraser {
  kind: "eraser";
  /** How wide the hand is that wipes, in px; the eraser itself is as wide as it is set. */
  handPx: number;
}

/** What a pointer does from its press to its release. */
type Role =
  | { kind: "shape" | "selection" | "laser" }
  | { kind: "pen"; pointerId: number }
  | { kind: "highlighter"; pointerId: number; stroke: LiveStroke; drawn: number }
  | Wiping;

/** What another tool would end, and what doesn't go on once it was interrupted. */
const drags = ({ kind }: Role) => kind === "shape" || kind === "selection";

/** Routes mouse, touch and screen pens on the board to what they act on. */
export function bindInput(canvas: HTMLCanvasElement, host: PointerInputHost): PointerInput {
  const { pen, ink, doc, history, settings, view, laser, selection, takers } = host;
  const pointers = watchPointers<Role>(canvas, {
    handPx: () => (inks() ? settings.mainScreenEraserThreshold : undefined),
    wholeHand: () => host.getTool() === "eraser",
    catchUp: host.catchUp,
    land() {
      host.commitTexts();
      host.onBoardDown();
    },
    begin: roleOf,
    go,
    end,
    takeBack,
    alone: drags,
    hover: selection.move,
  });
  const wipe = createEraserGesture({ doc, history, onChange: () => (dryStale = true) });
  let frame = 0;
  let wetStale = false;
  let dryStale = false;

  /** Whether what is pressed next may write. Beside somebody who draws a shape others do. */
  const inks = () =>
    host.getTool() === "pen" &&
    settings.inkTool !== "laser" &&
    (!takers.shape?.active() || takers.shape.isDragging());
  const erasers = () => pointers.works().filter((role) => role.kind === "eraser");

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
      for (const role of pointers.works()) if (role.kind === "highlighter") role.drawn = 0;
    } else if (firstEraser) {
      view.clearInk();
    }
    wetStale = false;
    ink.paint();
    view.paintTips();
    for (const role of pointers.works()) {
      if (role.kind === "highlighter") role.drawn = view.syncHighlighter(role.stroke, role.drawn);
    }
    const tip = firstEraser?.path.at(-1);
    if (firstEraser && tip) view.showEraser(tip.x, tip.y, radiusOf(firstEraser));
  }

  function redraw(): void {
    wetStale = true;
    schedulePaint();
  }

  /** A hand leaves alone what stands beside it. */
  const radiusOf = ({ handPx }: Wiping) => Math.min(settings.eraserRadius, handPx / 2 / boardZoomScale());

  function erase(wiping: Wiping, samples: readonly Point[]): void {
    wipe.erase(wiping, samples);
    schedulePaint();
  }

  function startEraser(samples: readonly StrokePoint[], handPx = Number.POSITIVE_INFINITY): Role {
    const eraser = createEraserTool(() => radiusOf(wiping));
    const wiping: Wiping = { kind: "eraser", handPx, eraser, path: [] };
    erase(wiping, samples);
    return wiping;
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

  /** Decides what the pointer does until it lifts. */
  function roleOf(event: PointerEvent, wipes: boolean): Role | undefined {
    const { pointerId } = event;
    const tool = host.getTool();
    // A hand that was there before the tool was chosen.
    if (wipes && !inks()) return undefined;
    if (takers.shape?.down(event)) return { kind: "shape" };
    if (tool === "select") return selection.down(event) ? { kind: "selection" } : undefined;
    const samples = samplesAt(event);
    // The hand has measured at least as much, whatever this event tells.
    if (wipes)
      return startEraser(samples, Math.max(settings.mainScreenEraserThreshold, screenContactSize(event)));
    if (tool === "eraser") return startEraser(samples);

    if (settings.inkTool === "laser") {
      laser.begin(pointerId, event.clientX, event.clientY);
      return { kind: "laser" };
    }
    const kind = pointerKind(event);
    if (settings.inkTool === "highlighter") {
      const { highlighterColor, highlighterSize } = settings;
      const stroke = pen.begin(pointerId, kind, highlighterColor, highlighterSize, samples, "highlighter");
      schedulePaint();
      return { kind: "highlighter", pointerId, stroke, drawn: 0 };
    }
    const { color, size } = activePen(settings, event);
    const start = guided(pointerId, samples, size);
    if (!start) return undefined;
    // A tip would leave the edge, and make the line look shorter than the instrument reads.
    const nib = takers.ruler?.tracking(pointerId) ? "blunt" : undefined;
    ink.down(String(pointerId), start, color, size, kind, [], 0, nib);
    return { kind: "pen", pointerId };
  }

  function go(role: Role, event: PointerEvent): void {
    const { pointerId } = event;
    switch (role.kind) {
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
        role.handPx = Math.max(role.handPx, screenContactSize(event));
        erase(role, samplesAt(event));
    }
  }

  function end(role: Role, last: PointerEvent, lifted: boolean): void {
    const { pointerId, clientX, clientY } = last;
    const samples = lifted ? samplesAt(last) : [];
    switch (role.kind) {
      case "shape":
        takers.shape?.up(last);
        break;
      case "selection":
        selection.up(last);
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
        erase(role, samples);
        if (erasers().length === 0) wipe.finish();
        redraw();
    }
  }

  function takeBack(role: Role, last: PointerEvent, draft: boolean): void {
    if (role.kind === "shape") {
      takers.shape?.cancel();
    } else if (role.kind === "selection") {
      selection.cancel();
    } else if (draft && role.kind === "pen") {
      ink.drop(String(role.pointerId));
      takers.ruler?.end(role.pointerId);
    } else if (draft && role.kind === "highlighter") {
      pen.end(role.pointerId);
      redraw();
    } else {
      if (draft && role.kind === "eraser") wipe.giveBack(role);
      end(role, last, false);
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
    for (const role of pointers.works()) if (role.kind === "pen") takers.ruler?.end(role.pointerId);
    pointers.clear();
    wipe.finish();
    ink.clear();
    pen.clear();
    laser.clear();
    takers.shape?.cancel();
    selection.clear();
    redraw();
  }

  const interrupt = () => pointers.pause((role) => !drags(role));

  canvas.addEventListener("contextmenu", (event) => event.preventDefault());
  // A pen that lifted leaves its place with the next paint; the others need not be painted anew.
  ink.setPainter(schedulePaint, schedulePaint);

  return {
    redraw,
    drawing: () => pointers.any() || ink.any(),
    dragging: () => pointers.works().some(drags),
    finish() {
      interrupt();
      pointers.clear();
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
      for (const role of pointers.works()) {
        if (role.kind === "selection") pointers.stop(role);
        if (role.kind === "highlighter") pen.carry(role.pointerId, move);
        // What it erases next begins there.
        if (role.kind === "eraser") role.path.push(move(role.path.at(-1)!));
      }
    },
  };
}

/** A press with a broad tip writes with the thick pen. */
function activePen(settings: BoardSettings, event: PointerEvent): { color: string; size: number } {
  const { dualPenEnabled, thickPenThreshold, penColor, penSize, largePenColor, largePenWidth } = settings;
  const thick =
    dualPenEnabled &&
    pointerKind(event) !== "mouse" &&
    thickPenThreshold !== null &&
    thickPenThreshold > 0 &&
    screenContactSize(event) >= thickPenThreshold;
  return thick ? { color: largePenColor, size: largePenWidth } : { color: penColor, size: penSize };
}
