/*
 * A drag by one pointer: it is captured, other pointers are ignored, and it ends however it ends.
 *   const drag = pointerDrag(head, { start: () => pinned, move: ({ dx, dy }) => moveTo(left + dx, top + dy) });
 *   drag.stop();   // when the panel closes under the finger
 */

export interface Travel {
  /** Distance from the press in window px. */
  dx: number;
  dy: number;
  event: PointerEvent;
}

interface DragHandlers {
  /** The press; false leaves it alone. */
  start(event: PointerEvent): boolean;
  move(travel: Travel): void;
  /** Lifted; `moved` tells a drag from a tap. */
  end?(event: PointerEvent, moved: boolean): void;
  /** The system took the pointer away, or `stop` did. */
  cancel?(): void;
  /** Distance in px below which the pointer is still tapping; 0 when not given. */
  slop?: number;
}

export interface PointerDrag {
  isActive(): boolean;
  stop(): void;
}

export function pointerDrag(handle: HTMLElement | SVGElement, handlers: DragHandlers): PointerDrag {
  let drag: { id: number; x: number; y: number; moved: boolean } | undefined;
  const slop = handlers.slop ?? 0;

  function take(event: PointerEvent): void {
    if (drag || event.button !== 0 || !handlers.start(event)) return;
    drag = { id: event.pointerId, x: event.clientX, y: event.clientY, moved: slop === 0 };
    handle.setPointerCapture(event.pointerId);
    event.preventDefault();
  }

  function move(event: PointerEvent): void {
    if (drag?.id !== event.pointerId) return;
    const dx = event.clientX - drag.x;
    const dy = event.clientY - drag.y;
    drag.moved ||= Math.hypot(dx, dy) >= slop;
    if (drag.moved) handlers.move({ dx, dy, event });
  }

  function lift(event: PointerEvent): void {
    if (drag?.id !== event.pointerId) return;
    const { moved } = drag;
    drag = undefined;
    handlers.end?.(event, moved);
  }

  function lose(event: PointerEvent): void {
    if (drag?.id === event.pointerId) stop();
  }

  function stop(): void {
    if (!drag) return;
    const { id } = drag;
    drag = undefined;
    if (handle.hasPointerCapture(id)) handle.releasePointerCapture(id);
    handlers.cancel?.();
  }

  // Otherwise the browser takes the finger away to scroll.
  handle.style.touchAction = "none";
  const listen = (type: string, listener: (event: PointerEvent) => void) =>
    handle.addEventListener(type, listener as EventListener);
  listen("pointerdown", take);
  listen("pointermove", move);
  listen("pointerup", lift);
  listen("pointercancel", lose);
  listen("lostpointercapture", lose);
  return { isActive: () => drag !== undefined, stop };
}
