import type { BrowserWindow, Rectangle } from "electron";

/** What covering a display and leaving it need of the board window. */
export type CoveringWindow = Pick<
  BrowserWindow,
  | "isFullScreen"
  | "setFullScreen"
  | "isSimpleFullScreen"
  | "setSimpleFullScreen"
  | "setMinimumSize"
  | "setBounds"
>;

interface ScreenCover {
  /** Spreads the window over its whole display; anew also while an earlier request is under way. */
  cover(window: CoveringWindow, anew?: boolean): void;
  /** Makes the window an ordinary one again, which can be minimised. */
  uncover(window: CoveringWindow): void;
}

/** A second full-screen request while the first is under way confuses window managers. */
const linuxGuardMs = 500;

function linuxCover(): ScreenCover {
  let requestedAt = Number.NEGATIVE_INFINITY;
  return {
    cover(window, anew = false) {
      const underWay = performance.now() - requestedAt < linuxGuardMs;
      if (window.isFullScreen() || (underWay && !anew)) return;
      requestedAt = performance.now();
      window.setMinimumSize(0, 0);
      window.setFullScreen(true);
    },
    uncover(window) {
      if (window.isFullScreen()) window.setFullScreen(false);
    },
  };
}

const macCover = (displayBounds: () => Rectangle): ScreenCover => ({
  cover(window) {
    window.setMinimumSize(0, 0);
    if (!window.isSimpleFullScreen()) window.setSimpleFullScreen(true);
    // It keeps the size of the display on which it went full screen, also when another takes that one's place.
    window.setBounds(displayBounds());
  },
  uncover(window) {
    if (window.isSimpleFullScreen()) window.setSimpleFullScreen(false);
  },
});

const windowsCover = (displayBounds: () => Rectangle): ScreenCover => ({
  cover(window) {
    const bounds = displayBounds();
    window.setMinimumSize(0, 0);
    window.setBounds(bounds);
    if (!window.isFullScreen()) window.setFullScreen(true);
    // Going full screen can leave the old size behind on scaled displays.
    window.setBounds(bounds);
  },
  uncover(window) {
    window.setMinimumSize(0, 0);
    if (window.isFullScreen()) window.setFullScreen(false);
    window.setBounds(displayBounds());
  },
});

export function createScreenCover(platform: NodeJS.Platform, displayBounds: () => Rectangle): ScreenCover {
  if (platform === "linux") return linuxCover();
  return (platform === "darwin" ? macCover : windowsCover)(displayBounds);
}
