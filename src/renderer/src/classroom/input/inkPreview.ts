/*
 * Shows one or more paths over the board as a single SVG path, so they share one colour and width.
 * The element is made once, starts hidden and is reused by each `show`.
 */
import type { Point } from "../../document/document.ts";
import { boardZoomScale, overlayBoard } from "../../document/zoom.ts";
import type { EvenPen } from "../../ink/evenInk.ts";
import { drawing } from "../../ui/element.ts";
import { polyline } from "../../ui/pathData.ts";

/** What a tool is about to draw, as it will look on the page. */
export interface InkPreview {
  show(paths: readonly (readonly Point[])[], pen: EvenPen): void;
  clear(): void;
}

export function createInkPreview(id: string): InkPreview {
  const line = drawing("path", { fill: "none", "stroke-linecap": "round", "stroke-linejoin": "round" });
  const root = drawing("svg", { id, hidden: true, overflow: "visible", "aria-hidden": "true" }, line);
  overlayBoard(root);

  return {
    show(paths, { color, width }) {
      root.toggleAttribute("hidden", paths.length === 0);
      line.setAttribute("d", paths.map(polyline).join(""));
      line.setAttribute("stroke", color);
      // Divided by the zoom at the time of the call: width 6 at scale 2 gives 3.
      line.setAttribute("stroke-width", String(width / boardZoomScale()));
    },
    // The old path data stays in the hidden element until the next `show`.
    clear() {
      root.toggleAttribute("hidden", true);
    },
  };
}
