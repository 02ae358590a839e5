import { type BoardZoom, boardZoom, setBoardZoom } from "../../document/zoom.ts";
import { type BoardPlaceHost, createBoardPlace } from "./boardPlace.ts";

interface HidZoomHost extends BoardPlaceHost {
  /** Whether somebody at the screen needs the view as it is. */
  viewInUse(): boolean;
  /** Ends what the hands at the screen do: the next place that they report lies elsewhere on the board. */
  letGo(): void;
  /** The status of the boards is to be shown anew. */
  changed(): void;
  /** Every board layer is to be painted anew. */
  repaint(): void;
}

/** Magnifies the slot of one board to the window. Only the writing page is ever shown magnified. */
interface HidZoom {
  zoomed(): boolean;
  deviceIndex(): number | undefined;
  /** False, and no zoom, when the board has no slot. */
  zoomTo(deviceIndex: number): boolean;
  /** On another page the zoom may still wait for the return to the writing page; `onWritingPage` drops that too. */
  clear(onWritingPage: boolean): void;
  toggle(deviceIndex: number): void;
  /**
   * Somebody is at work on the board. An existing zoom goes along with the next frame, unless somebody needs the view or
   * was lately at work on the zoomed board.
   */
  follow(deviceIndex: number): void;
  /** Called before every repaint with the page shown. */
  sync(pageIndex: number): void;
  /** Fits the zoom to a new window size or layout. */
  apply(): void;
}

/** People stop between two words, and the view would jump to and fro between them. */
const pauseMs = 3000;

export function createHidZoom(host: HidZoomHost): HidZoom {
  const { roster, canvas, changed, repaint } = host;
  const place = createBoardPlace(host);
  let current: number | undefined;
  /** Zoomed again when the writing page comes back. */
  let pending: number | undefined;
  let seen = 0;
  let following = 0;
  /** When somebody was last at work on the zoomed board, or chose it. */
  let used = 0;

  function slotOf(deviceIndex: number) {
    const board = place.find(deviceIndex);
    return board && board.position > 0 ? board : undefined;
  }

  function zoomNow(): BoardZoom | undefined {
    const board = current === undefined ? undefined : slotOf(current);
    const rect = board && place.rect(board);
    if (!rect) return undefined;
    const { clientWidth: width, clientHeight: height } = canvas;
    const scale = Math.min(width / rect.w, height / rect.h);
    const ox = (width - rect.w * scale) / 2;
    const oy = (height - rect.h * scale) / 2;
    return { scale, ox, oy, rx: rect.x, ry: rect.y, rw: rect.w, rh: rect.h };
  }

  function show() {
    const next = zoomNow();
    if (JSON.stringify(next) !== JSON.stringify(boardZoom())) host.letGo();
    setBoardZoom(next);
    changed();
    repaint();
  }

  function zoom(deviceIndex: number | undefined) {
    cancelAnimationFrame(following);
    current = deviceIndex;
    show();
  }

  function zoomTo(deviceIndex: number): boolean {
    const found = slotOf(deviceIndex) !== undefined;
    pending = undefined;
    used = performance.now();
    zoom(found ? deviceIndex : undefined);
    return found;
  }

  function mayLeave(): boolean {
    return current !== undefined && performance.now() - used >= pauseMs && !host.viewInUse();
  }

  function clear(onWritingPage: boolean) {
    if (onWritingPage) pending = undefined;
    zoom(undefined);
  }

  function apply() {
    if (current !== undefined) show();
  }

  roster.subscribe(() => {
    if (current !== undefined) zoom(slotOf(current) ? current : undefined);
  });

  return {
    zoomed: () => current !== undefined,
    deviceIndex: () => current,
    zoomTo,
    clear,
    toggle(deviceIndex) {
      if (current === undefined) zoomTo(deviceIndex);
      else clear(true);
    },
    follow(deviceIndex) {
      cancelAnimationFrame(following);
      if (current === deviceIndex) used = performance.now();
      if (!mayLeave()) return;
      following = requestAnimationFrame(() => {
        if (mayLeave()) zoomTo(deviceIndex);
      });
    },
    sync(pageIndex) {
      if (pageIndex === seen) return;
      const left = seen;
      seen = pageIndex;
      if (left === 0 && current !== undefined) {
        pending = current;
        zoom(undefined);
      } else if (pageIndex === 0 && pending !== undefined) {
        zoomTo(pending);
      }
    },
    apply,
  };
}
