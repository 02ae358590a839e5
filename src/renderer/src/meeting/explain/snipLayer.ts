import type { Point, StrokePoint } from "../../document/document.ts";
import { createPenSession, type PenSession } from "../../ink/penSession.ts";
import { element } from "../../ui/element.ts";
import "./explain.css";

interface SnipLayerHost {
  /** The path is finished, in window px. The layer has hidden itself. */
  onPath(points: Point[]): void;
  onCancel(): void;
}

interface SnipLayer {
  show(): void;
  hide(): void;
  /** A board's finger. The first that is pressed draws, also one that rested on the board before. */
  feed(id: string, x: number, y: number, pressed: boolean): void;
  /** Gives up the path if that finger draws it; the next finger begins another. */
  drop(id: string): void;
}

interface SnipDrawing {
  id: string;
  points: StrokePoint[];
  smoother: PenSession;
}

/** Dims the window and shows the path that is drawn round a region. */
export function createSnipLayer(host: SnipLayerHost): SnipLayer {
  const canvas = element("canvas", { id: "explain-snip", width: 0, height: 0, hidden: true });
  const surface = canvas.getContext("2d")!;
  let drawing: SnipDrawing | undefined;

  function trace(points: readonly Point[]): void {
    surface.beginPath();
    for (const { x, y } of points) surface.lineTo(x, y);
    surface.stroke();
  }

  function paintSnip(): void {
    if (canvas.hidden) return;
    canvas.width = Math.round(innerWidth * devicePixelRatio);
    canvas.height = Math.round(innerHeight * devicePixelRatio);
    surface.scale(devicePixelRatio, devicePixelRatio);
    surface.fillStyle = "rgba(0, 0, 0, 0.5)";
    surface.fillRect(0, 0, innerWidth, innerHeight);
    surface.strokeStyle = "#ffc107";
    surface.lineWidth = 2;
    surface.lineCap = surface.lineJoin = "round";
    trace(drawing?.points ?? []);
  }

  function hide(): void {
    drawing = undefined;
    canvas.hidden = true;
    // Gives its pixels back.
    canvas.width = canvas.height = 0;
  }

  function feed(id: string, x: number, y: number, pressed: boolean): void {
    if (canvas.hidden) return;
    const sample = { x, y, pressure: 1 };
    if (!drawing && pressed) {
      drawing = { id, points: [sample], smoother: createPenSession(true) };
      drawing.smoother.seed(sample);
    } else if (drawing?.id === id) {
      const { points, smoother } = drawing;
      const drawn = points.length;
      smoother.pushRaw(sample, !pressed, points);
      trace(points.slice(drawn - 1));
      if (pressed) return;
      hide();
      host.onPath(points);
    }
  }

  const mouse = ({ pointerId }: PointerEvent) => `mouse:${pointerId}`;
  const follow = (pressed: boolean) => (event: PointerEvent) => {
    if (drawing) feed(mouse(event), event.clientX, event.clientY, pressed);
  };
  canvas.addEventListener("pointerdown", (event) => {
    if (event.pointerType !== "mouse" || event.button !== 0) return;
    canvas.setPointerCapture(event.pointerId);
    feed(mouse(event), event.clientX, event.clientY, true);
  });
  canvas.addEventListener("pointermove", follow(true));
  canvas.addEventListener("pointerup", follow(false));
  canvas.addEventListener("pointercancel", follow(false));
  canvas.addEventListener("contextmenu", (event) => {
    event.preventDefault();
    host.onCancel();
  });
  window.addEventListener("resize", paintSnip);
  document.body.append(canvas);

  return {
    show() {
      canvas.hidden = false;
      paintSnip();
    },
    hide,
    feed,
    drop(id) {
      if (drawing?.id !== id) return;
      drawing = undefined;
      paintSnip();
    },
  };
}
