// Where the tool's windows lie: over a whole display, on its work area, or smaller in the middle of that.

import { type BrowserWindow, type Rectangle, screen } from "electron";
import { attempt } from "../attempt.ts";
import { centredIn, fillsWorkArea } from "./workArea.ts";

/** Not every window manager tells that a window has left full screen. */
const leaveMs = 220;

export const isLive = (window: BrowserWindow | null): window is BrowserWindow =>
  window !== null && !window.isDestroyed();

export const displayOf = (window: BrowserWindow | null) =>
  isLive(window) ? screen.getDisplayMatching(window.getBounds()) : screen.getPrimaryDisplay();

/** Task bar and all: calibration points lie at the display's very edges. */
export function coverDisplay(window: BrowserWindow): void {
  const { bounds } = displayOf(window);
  attempt(
    () => window.setBounds(bounds),
    () => {
      // There full screen is a space of its own, which slides in.
      if (process.platform === "darwin") return;
      if (!window.isFullScreenable()) window.setFullScreenable(true);
      if (!window.isFullScreen()) window.setFullScreen(true);
    },
    () => {
      try {
        window.setAlwaysOnTop(true, "screen-saver");
      } catch {
        window.setAlwaysOnTop(true);
      }
    },
    // Going full screen can leave the old size behind on scaled displays.
    () => window.setBounds(bounds),
    () => window.moveTop(),
  );
}

/** Runs `then` when the window is out of full screen, and after the limit (again) in any case. */
export function uncover(window: BrowserWindow, limitMs: number, then: () => void): void {
  attempt(() => window.setAlwaysOnTop(false));
  const wasFullScreen = window.isFullScreen();
  window.once("leave-full-screen", then);
  // Also when it isn't there yet: it may be on its way.
  attempt(() => window.setFullScreen(false));
  if (!wasFullScreen) then();
  setTimeout(() => {
    window.off("leave-full-screen", then);
    then();
  }, limitMs);
}

/** What a page may do with its own window. */
export function createPlacing() {
  let overlayDepth = 0;
  let beforeOverlay: Rectangle | null = null;
  let restored: Rectangle | null = null;
  let beforeDrag: Rectangle | null = null;
  /** Counts what has placed the window, so that the late return from an overlay undoes nothing newer. */
  let placings = 0;

  return {
    enterOverlayFullscreen(window: BrowserWindow): void {
      if (overlayDepth === 0) {
        placings += 1;
        // A window that is still on its way back keeps the place it was going to.
        if (!window.isFullScreen()) beforeOverlay = window.getBounds();
        coverDisplay(window);
      }
      overlayDepth += 1;
    },

    leaveOverlayFullscreen(window: BrowserWindow): void {
      if (overlayDepth === 0) return;
      overlayDepth -= 1;
      if (overlayDepth > 0) return;
      const bounds = beforeOverlay ?? displayOf(window).workArea;
      const own = placings;
      uncover(window, leaveMs, () => {
        if (placings === own) attempt(() => window.setBounds(bounds));
      });
    },

    toggleWorkArea(window: BrowserWindow): void {
      if (window.isFullScreen()) return;
      placings += 1;
      const { workArea } = displayOf(window);
      const bounds = window.getBounds();
      if (fillsWorkArea(bounds, workArea)) {
        window.setBounds(centredIn(workArea, restored));
      } else {
        restored = bounds;
        window.setBounds(workArea);
      }
    },

    dragWindow(window: BrowserWindow, offset: { x: number; y: number } | null): void {
      if (!offset || window.isFullScreen()) {
        beforeDrag = null;
        return;
      }
      placings += 1;
      // With the size of the drag's beginning, since on scaled displays every move rounds it up.
      beforeDrag ??= window.getBounds();
      const { x, y } = beforeDrag;
      window.setBounds({ ...beforeDrag, x: Math.round(x + offset.x), y: Math.round(y + offset.y) });
    },

    /** The next test window starts uncovered. */
    forgetWindow(): void {
      overlayDepth = 0;
      beforeOverlay = null;
      beforeDrag = null;
    },
  };
}
