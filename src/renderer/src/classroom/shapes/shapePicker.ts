import type { BoardDocument, Point, Stroke } from "../../document/document.ts";
import type { BoardHistory } from "../../document/history.ts";
import { currentPage } from "../../document/pages.ts";
import { stretching } from "../../document/vector.ts";
import { pointerOnBoard } from "../../document/zoom.ts";
import { evenStroke, instrumentPen } from "../../ink/evenInk.ts";
import { pointerKind } from "../../ink/pointerSamples.ts";
import { createInkPreview } from "../input/inkPreview.ts";
import type { PointerTaker } from "../input/pointerInput.ts";
import { createToolPicker, type ToolPicker } from "../menus/toolPicker.ts";
import type { BoardSettings } from "../settings.ts";
import { buildShapePaths, type ShapeKind, shapeKinds } from "./shapeGeometry.ts";
import { shapeIcon } from "./shapeIcons.ts";
import "./shapes.css";

interface ShapePickerHost {
  canvas: HTMLElement;
  doc: BoardDocument;
  history: Pick<BoardHistory, "remember">;
  settings: Pick<BoardSettings, "penColor" | "penSize">;
  /** A kind was chosen: the laser and the selection give way to it. */
  onArm(): void;
  /** The shape stands on the page, not painted yet. */
  onCommit(strokes: Stroke[]): void;
}

/** A chosen kind is armed for one shape, which the next drag on the board draws, whether the panel shows or not. */
interface ShapePicker extends PointerTaker {
  panel: ToolPicker<ShapeKind>;
  active(): boolean;
  isDragging(): boolean;
  /** Drops the drag; the kind stays armed. */
  cancel(): void;
  disarm(): void;
  /** The board has another size, by these factors. */
  rescale(scale: Point): void;
}

export function createShapePicker(host: ShapePickerHost): ShapePicker {
  const { canvas, doc, history, settings } = host;
  let armed: ShapeKind | undefined;
  let drag: { id: number; origin: Point; current: Point } | undefined;

  const preview = createInkPreview("shape-preview");
  const panel = createToolPicker({
    id: "shape-picker",
    title: "toolbar.shape",
    kinds: shapeKinds,
    icon: shapeIcon,
    // `down` has to see it open, or the press that closes it would write.
    except: `#${canvas.id}`,
    pick(kind) {
      armed = kind;
      panel.mark(kind);
      host.onArm();
    },
  });

  const pointOf = ({ clientX, clientY }: PointerEvent) => pointerOnBoard(canvas, clientX, clientY);
  const outline = () => (armed && drag ? buildShapePaths(armed, drag.origin, drag.current) : []);

  function cancel(): void {
    drag = undefined;
    preview.clear();
  }

  function disarm(): void {
    cancel();
    armed = undefined;
    panel.mark(undefined);
  }

  return {
    panel,
    active: () => armed !== undefined,
    isDragging: () => drag !== undefined,
    cancel,
    disarm,

    rescale(scale) {
      if (!drag) return;
      const move = stretching(scale);
      drag = { ...drag, origin: move(drag.origin), current: move(drag.current) };
      preview.show(outline(), instrumentPen(settings));
    },

    down(event) {
      const closes = panel.isOpen() && !panel.isPinned();
      panel.makeWay();
      if (!armed) return closes;
      if (drag) return false;
      const origin = pointOf(event);
      drag = { id: event.pointerId, origin, current: origin };
      return true;
    },

    move(event) {
      if (drag?.id !== event.pointerId) return;
      drag.current = pointOf(event);
      preview.show(outline(), instrumentPen(settings));
    },

    up(event) {
      if (drag?.id !== event.pointerId) return;
      const paths = outline();
      cancel();
      if (paths.length === 0) return;
      const pen = instrumentPen(settings);
      const group = paths.length > 1 && { shapeGroupId: crypto.randomUUID() };
      const strokes = paths.map((path) => ({ ...evenStroke(path, pen, pointerKind(event)), ...group }));
      history.remember(doc);
      currentPage(doc).strokes.push(...strokes);
      disarm();
      host.onCommit(strokes);
    },
  };
}
