/*
 * Drives the renderer's own pen and eraser tools from code and shows the result on real canvases,
 * with no input events in between. A stroke is first written live, then committed, which adds it
 * to the page's strokes; erasing and repainting work from those strokes alone, so a stroke not yet
 * committed is beyond both. One view and one page are shared by all calls on a board.
 */
import type { LiveStroke, StrokeKind, StrokePoint } from "../../src/renderer/src/document/document.ts";
import { createPage } from "../../src/renderer/src/document/pages.ts";
import { createEraserTool } from "../../src/renderer/src/ink/eraserTool.ts";
import { createPenTool } from "../../src/renderer/src/ink/penTool.ts";
import { createView } from "../../src/renderer/src/ink/view.ts";
import "../../src/renderer/src/ui/theme.css";
import "../../src/renderer/src/classroom/classroom.css";

/** Runs inside a page: the ink layers of a board with hands that write on them. */

type Way = (t: number) => [x: number, y: number, pressure?: number];

interface Hand {
  kind?: StrokeKind;
  color?: string;
  size?: number;
  samples?: number;
}

function layer(id: string): HTMLCanvasElement {
  const canvas = document.createElement("canvas");
  canvas.id = id;
  canvas.className = "layer";
  document.body.append(canvas);
  return canvas;
}

export function createInkBoard(color = "#1b3a2d") {
  // Empties the body, so a second board takes the place of the first.
  document.body.replaceChildren();
  document.body.style.background = color;
  const view = createView(layer("hl"), layer("hl-live"), layer("dry"), layer("wet"));
  const pen = createPenTool();
  const page = createPage();
  let pens = 0;
  view.resize();
  view.paintDry(page);

  return {
    view,
    page,

    /** Writes along a way, painting as a page does, and leaves the stroke under the pen. */
    write(way: Way, { kind = "pen", color = "#ffffff", size = 4, samples = 60 }: Hand = {}): LiveStroke {
      // Index 0 is t = 0 and the last is t = 1, so 60 samples make 61 points, the first of which
      // goes to `begin`. With 0 samples the way would get NaN.
      const at = (index: number): StrokePoint => {
        const [x, y, pressure = 0.5] = way(index / samples);
        return { x, y, pressure };
      };
      const id = ++pens;
      const stroke = pen.begin(id, "pen", color, size, [at(0)], kind);
      // Each call of `syncHighlighter` is handed what the one before returned, starting from 0 for
      // a new stroke.
      let drawn = 0;
      for (let index = 1; index <= samples; index++) {
        pen.extend(id, stroke, [at(index)], index === samples);
        if (kind === "highlighter") {
          drawn = view.syncHighlighter(stroke, drawn);
        } else {
          view.syncPen(id, stroke, stroke.points);
          view.paintTips();
        }
      }
      pen.end(id);
      return stroke;
    },

    commit(stroke: LiveStroke): void {
      page.strokes.push(stroke);
      if (stroke.kind === "highlighter") view.commitHighlighter(stroke);
      else view.drawCommitted(stroke);
      view.clearWet();
    },

    erase(way: Way, radius = 10, samples = 30): void {
      const eraser = createEraserTool(() => radius);
      const path = eraser.begin([]);
      for (let index = 0; index <= samples; index++) {
        const [x, y] = way(index / samples);
        const added = eraser.extend(path, [{ x, y }]);
        // The eraser gets just the part of its path added by this sample; a nullish answer keeps
        // the strokes as they are.
        page.strokes = eraser.apply(page.strokes, added) ?? page.strokes;
        view.paintDry(page);
      }
    },

    repaint(): void {
      view.resize();
      view.paintDry(page);
    },
  };
}
