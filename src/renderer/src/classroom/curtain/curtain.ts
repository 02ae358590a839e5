/*
 * Lays a sheet over the window that can be dragged aside, with a bar of two buttons on it.
 * Opening, dragging, the full-screen button and a resize all go through place, which alone sets
 * the offset and moves both sheet and bar. Opening takes hold of Escape and closing gives it back,
 * and onActive hears of both.
 */
import type { Point } from "../../document/document.ts";
import { iconButton } from "../../ui/controls.ts";
import { element } from "../../ui/element.ts";
import { holdEscape } from "../../ui/escape.ts";
import { moveTo, windowSize } from "../../ui/place.ts";
import { pointerDrag, type Travel } from "../../ui/pointerDrag.ts";
import "./curtain.css";
import { barPlace, clampOffset } from "./sheet.ts";

export interface Curtain {
  toggle(): void;
  close(): void;
}

const full: Point = { x: 0, y: 0 };

/** Pinned, these leave Escape to others; the curtain must not fall by a key that was meant for them. */
const pinnable = ["pen-menu", "shape-picker"];

/** A dark sheet over the whole board, which is pulled aside to show a part of it. */
export function createCurtain(onActive: (on: boolean) => void): Curtain {
  const bar = element(
    "div",
    { class: "curtain-bar" },
    iconButton("fullscreen", "timer.fullscreen", () => place(full)),
    iconButton("dismiss", "dialog.close", close),
  );
  const sheet = element("div", { class: "curtain-sheet" }, bar);
  const layer = element("div", { id: "curtain", hidden: true }, sheet);
  let offset = full;
  let atPress = { offset, x: 0, y: 0 };
  let releaseEscape = () => {};

  const isOpen = () => !layer.hidden;

  // The bar is placed from the clamped offset, not the wanted one, so it stays on the part that
  // shows.
  function place(wanted: Point): void {
    const size = windowSize();
    offset = clampOffset(wanted, size);
    moveTo(sheet, offset);
    moveTo(bar, barPlace(offset, size, { w: bar.offsetWidth, h: bar.offsetHeight }));
  }

  function follow({ event }: Pick<Travel, "event">): void {
    // The offset at the press, not the current one, which changes with each move. Pressed at x 500
    // with offset 100, a pointer at 650 gives 100 + 650 - 500 = 250.
    const { offset, x, y } = atPress;
    place({ x: offset.x + event.clientX - x, y: offset.y + event.clientY - y });
  }

  const drag = pointerDrag(sheet, {
    slop: 6,
    start(event) {
      atPress = { offset, x: event.clientX, y: event.clientY };
      return !event.composedPath().includes(bar);
    },
    move: follow,
    end(event, moved) {
      if (moved) follow({ event });
    },
  });

  function open(): void {
    // Shown before it is placed, since a hidden bar measures 0 by 0.
    layer.hidden = false;
    place(full);
    releaseEscape = holdEscape("curtain", () => {
      if (!pinnable.some((id) => document.getElementById(id)?.checkVisibility())) close();
    });
    onActive(true);
  }

  function close(): void {
    // Without this, closing twice would release Escape and report the end twice.
    if (!isOpen()) return;
    drag.stop();
    releaseEscape();
    layer.hidden = true;
    onActive(false);
  }

  window.addEventListener("resize", () => {
    // Clamped anew, or a smaller window could leave the sheet out of reach.
    if (isOpen()) place(offset);
  });
  document.body.append(layer);
  return { toggle: () => (isOpen() ? close() : open()), close };
}
