/*
 * Draws the glass of each pane that boardPanes finds as a div in the given layer. Every call
 * replaces all children of the layer, so nothing else can be kept in it.
 */
import type { Size } from "../../../../shared/size.ts";
import { element } from "../../ui/element.ts";
import { type BoardShape, boardPanes } from "./glassPanes.ts";
import "./panes.css";

export function paintBoardGlasses(layer: HTMLElement, size: Size, boards: readonly BoardShape[]): void {
  const px = (length: number) => `${length.toFixed(1)}px`;
  layer.replaceChildren(
    ...boardPanes(boards, size).map(({ glass: { x, y, w, h } }) => {
      const pane = element("div", { class: "board-glass" });
      Object.assign(pane.style, { left: px(x), top: px(y), width: px(w), height: px(h) });
      return pane;
    }),
  );
}
