/*
 * Turns pointer events into strokes on a sheet and shows them on a stage. A pointer's id ties its
 * events to one stroke from `begin` through `extend` to `end`, so several fingers draw side by
 * side. Handlers change the sheet at once but paint at most once per animation frame, and only in
 * the areas that `takeChanges` reports. Clearing and new settings repaint the whole stage instead.
 */
import { api } from "../core/api.ts";
import { createStage, isOnButton, stageButtons } from "../stage/stage.ts";
import { button, label } from "../ui/controls.ts";
import { topLayer } from "../ui/layers.ts";
import { letterOf } from "../ui/letter.ts";
import { openDrawSetup } from "./setupDialog.ts";
import { createSheet } from "./sheet.ts";
import "./draw.css";

/** A sheet on which every contact draws its own line. Escape is the host element's business. Gives the clean-up. */
export function mountDraw(host: HTMLElement, { onExit }: { onExit(): void }): () => void {
  const sheet = createSheet();
  const lost = label("vexilo.conn.off", { class: "draw-lost", role: "status", hidden: true });
  const stage = createStage(
    { paint: sheet.paint },
    stageButtons(
      button("vexilo.draw.clear", clear, { id: "draw-clear" }),
      button("vexilo.draw.exit", onExit, { id: "draw-exit" }),
    ),
    lost,
  );
  const root = stage.element;
  let pendingPaint = 0;

  function requestPaint(): void {
    pendingPaint ||= requestAnimationFrame(() => {
      pendingPaint = 0;
      stage.repaintIn(sheet.takeChanges());
    });
  }

  function clear(): void {
    sheet.clear();
    stage.repaint();
  }

  function onDown(event: PointerEvent): void {
    // Touch contacts beyond the first are not primary and still draw; only a mouse has to be
    // primary. Presses on the stage's own buttons start no stroke.
    if (isOnButton(event) || event.button !== 0 || (event.pointerType === "mouse" && !event.isPrimary))
      return;
    event.preventDefault();
    sheet.begin(event.pointerId, stage.pointOf(event));
    try {
      // Capture keeps the moves coming to the stage when the pointer leaves it. The call throws if
      // the pointer is no longer active.
      root.setPointerCapture(event.pointerId);
    } catch {
      // The stroke draws all the same.
    }
    requestPaint();
  }

  function onMove(event: PointerEvent): void {
    if (!sheet.isDrawing(event.pointerId)) return;
    event.preventDefault();
    // The frame is judged by every report it sends, not by one for each picture.
    for (const sample of [...event.getCoalescedEvents(), event]) {
      sheet.extend(event.pointerId, stage.pointOf(sample));
    }
    requestPaint();
  }

  function onUp(event: PointerEvent): void {
    if (!sheet.isDrawing(event.pointerId)) return;
    event.preventDefault();
    // A cancelled pointer may be reported in the window's corner.
    if (event.type === "pointerup") sheet.extend(event.pointerId, stage.pointOf(event));
    sheet.end(event.pointerId);
    requestPaint();
  }

  function onKey(event: KeyboardEvent): void {
    // With no layer open the comparison is with undefined, so the sheet isn't covered. A layer
    // that holds the sheet doesn't cover it either, but the setup dialog above it does, and the
    // letters then do nothing.
    const isCovered = topLayer()?.root.contains(root) === false;
    if (isCovered || event.ctrlKey || event.altKey || event.metaKey || event.repeat) return;
    const letter = letterOf(event);
    if (letter === "C") clear();
    if (letter === "X") openDrawSetup({ onApplied: stage.repaint });
  }

  root.classList.add("draw-stage");
  root.addEventListener("pointerdown", onDown);
  root.addEventListener("pointermove", onMove);
  root.addEventListener("pointerup", onUp);
  root.addEventListener("pointercancel", onUp);
  window.addEventListener("keydown", onKey);
  // Follows changes only; the notice starts hidden whatever the connection is.
  const stopWatching = api.device?.onChanged(({ connected }) => {
    lost.hidden = connected;
  });
  host.append(root);

  // The key listener sits on the window and the device subscription on the host, so both would
  // outlive the sheet if they weren't ended here.
  return () => {
    cancelAnimationFrame(pendingPaint);
    window.removeEventListener("keydown", onKey);
    stopWatching?.();
    stage.dispose();
  };
}
