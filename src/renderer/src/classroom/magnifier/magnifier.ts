/*
 * Shows an enlarged part of the board in a lens that can be moved and resized. Opening copies the
 * board's canvases once into a picture, and from then on the lens is drawn from that copy. Each
 * move, resize and window change computes new bounds with the functions of lens.ts and hands them
 * to layOut, the one place that stores the lens, positions frame and menu and redraws the zoomed
 * view. Closing ends the drag, gives up Escape and empties both canvases.
 */
import type { Point } from "../../document/document.ts";
import type { Bounds, Corner } from "../../document/rotatedBox.ts";
import { boardBox, sizeBitmap } from "../../document/zoom.ts";
import { highlighterOpacity } from "../../ink/width.ts";
import { applyTexts } from "../../language.ts";
import { element } from "../../ui/element.ts";
import { holdEscape } from "../../ui/escape.ts";
import { moveTo, placeBox, windowSize } from "../../ui/place.ts";
import { pointerDrag } from "../../ui/pointerDrag.ts";
import { toolButton } from "../toolbar/toolButton.ts";
import { clampLens, corners, firstLens, hitCorner, lensSource, menuPlace, resizeTo } from "./lens.ts";
import "./magnifier.css";

interface Magnifier {
  open(): void;
  isOpen(): boolean;
  /** Refills the texts in the current language. */
  apply(): void;
}

/** From the bottom; the selection's marks and the pens' tips are no part of the picture. */
const shotLayers = ["bg", "hl", "hl-live", "texts", "dry", "wet", "texts-front", "laser"];

const cursors = { tl: "nwse-resize", br: "nwse-resize", tr: "nesw-resize", bl: "nesw-resize" };

/** Paints the board as it is now; false while the page is not laid out. */
function captureBoard(shot: HTMLCanvasElement): boolean {
  // A missing or unlaid ground gives a size below 1, and then the magnifier stays closed.
  const ground = document.getElementById("bg");
  const { width, height } = ground ? boardBox(ground) : { width: 0, height: 0 };
  if (width < 1 || height < 1) return false;
  sizeBitmap(shot, width, height);
  const surface = shot.getContext("2d")!;
  for (const id of shotLayers) {
    const layer = document.getElementById(id);
    // Drawing from a canvas without width or height throws, so empty layers are passed over.
    if (!(layer instanceof HTMLCanvasElement) || layer.width < 1 || layer.height < 1) continue;
    // Copying a canvas takes its pixels but not its CSS opacity, so this layer gets its opacity
    // here.
    surface.globalAlpha = id === "hl-live" ? highlighterOpacity : 1;
    surface.drawImage(layer, 0, 0, shot.width, shot.height);
  }
  return true;
}

/** A lens over a frozen picture of the board. */
export function createMagnifier(): Magnifier {
  const shot = element("canvas", { class: "magnifier-picture" });
  const zoomView = element("canvas");
  const frame = element(
    "div",
    { class: "magnifier-lens" },
    zoomView,
    ...corners.map((corner) => element("span", { "data-corner": corner })),
  );
  // Whether the picture is hidden doubles as the spotlight's state: a visible one means off, so
  // the press turns it on.
  const spotlight = toolButton("spotlight", "spotlight", "toolbar.magnifier.spotlight", () =>
    setSpotlight(!shot.hidden),
  );
  const menu = element(
    "div",
    { class: "magnifier-menu" },
    spotlight,
    toolButton("close", "dismiss", "toolbar.magnifier.close", close),
  );
  const layer = element("div", { id: "magnifier", hidden: true }, shot, frame, menu);
  let lens: Bounds = { x: 0, y: 0, w: 120, h: 120 };
  // The lens and corner as they were at the press. Moves are computed from these and not from the
  // last step, so clamping at an edge does not add up over a drag.
  let held: { lens: Bounds; corner: Corner | undefined } = { lens, corner: undefined };
  let releaseEscape = () => {};

  const isOpen = () => !layer.hidden;
  const pointOf = ({ clientX, clientY }: PointerEvent): Point => ({ x: clientX, y: clientY });

  function setSpotlight(on: boolean): void {
    // This hides the picture behind the lens only; the zoomed view is still drawn from it, as a
    // hidden canvas keeps its pixels.
    shot.hidden = on;
    layer.classList.toggle("spotlight", on);
    spotlight.classList.toggle("selected", on);
  }

  function layOut(next: Bounds): void {
    lens = next;
    const area = windowSize();
    // The menu has a size only while the layer is shown, so open must unhide the layer before it
    // calls this.
    moveTo(menu, menuPlace(lens, { w: menu.offsetWidth, h: menu.offsetHeight }, area));
    placeBox(frame, lens);
    sizeBitmap(zoomView, Math.round(lens.w), Math.round(lens.h));
    const { x, y, w, h } = lensSource(lens, area, { w: shot.width, h: shot.height });
    zoomView.getContext("2d")!.drawImage(shot, x, y, w, h, 0, 0, zoomView.width, zoomView.height);
  }

  function showCursor(event: PointerEvent): void {
    const corner = hitCorner(lens, pointOf(event));
    layer.style.cursor = corner ? cursors[corner] : "";
  }

  const drag = pointerDrag(layer, {
    start(event) {
      // The corner is settled here for the whole drag, even when the pointer passes the opposite
      // one and the lens flips.
      held = { lens, corner: hitCorner(lens, pointOf(event)) };
      showCursor(event);
      return !event.composedPath().includes(menu);
    },
    move({ dx, dy, event }) {
      const { lens: start, corner } = held;
      layOut(
        corner
          ? resizeTo(start, corner, pointOf(event), windowSize())
          : clampLens({ ...start, x: start.x + dx, y: start.y + dy }, windowSize()),
      );
      showCursor(event);
    },
  });

  function open(): void {
    // The picture is taken before anything is shown, so a failed capture leaves no trace.
    if (isOpen() || !captureBoard(shot)) return;
    layer.hidden = false;
    layOut(firstLens(windowSize()));
    releaseEscape = holdEscape("magnifier", close);
  }

  function close(): void {
    if (!isOpen()) return;
    drag.stop();
    releaseEscape();
    layer.hidden = true;
    layer.style.cursor = "";
    setSpotlight(false);
    // Frees the pictures' memory.
    shot.width = zoomView.width = 0;
  }

  layer.addEventListener("pointermove", (event) => {
    if (!drag.isActive()) showCursor(event);
  });
  window.addEventListener("resize", () => {
    // The picture is not taken again: lensSource maps the new window size onto its old bitmap
    // size.
    if (isOpen()) layOut(clampLens(lens, windowSize()));
  });
  document.body.append(layer);
  return { open, isOpen, apply: () => applyTexts(menu) };
}
