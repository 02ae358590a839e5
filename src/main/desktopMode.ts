import type { BrowserWindow, Rectangle } from "electron";
import { type CoveringWindow, createScreenCover } from "./screenCover.ts";

type DesktopWindow = CoveringWindow &
  Pick<BrowserWindow, "isMinimized" | "minimize" | "restore" | "focus" | "getBounds" | "setOpacity">;

interface DesktopModeHost {
  platform: NodeJS.Platform;
  /** The board window while there is one and the program isn't quitting. */
  window(): DesktopWindow | null;
  /** The display that the board window stands on. */
  displayBounds(): Rectangle;
  applyDockIcon(): void;
  hideAi(): void;
  resumeAi(): void;
  /** Nobody sees the board from the moment it begins to step aside, or the system puts it away, until it comes back. */
  onAway(away: boolean): void;
  /** The board covers its display again, or has had its time to; answers every wish to leave the desktop. */
  onReturned(): void;
}

/** "down": the window is on its way to the desktop; "desktop": it stayed there. */
type Place = "board" | "down" | "desktop";

const settleMs = 400;
/** How long after a wish to leave the desktop a minimise is taken for a stray one. */
const leaveMs = 1500;
const checkMs = 32;
/** Window managers report the new size before they have drawn it. */
const leastWaitMs = 280;
const revealCapMs = 700;
const returnedCapMs = 1200;

/** Repeats a check until it answers true; a new one takes the place of the last. */
function createRepeatedCheck() {
  let timer: NodeJS.Timeout | undefined;
  const cancel = () => clearInterval(timer);
  return {
    cancel,
    start(check: (elapsedMs: number) => boolean) {
      cancel();
      const startedAt = performance.now();
      timer = setInterval(() => {
        if (check(performance.now() - startedAt)) cancel();
      }, checkMs);
    },
  };
}

/** Lets the board window step aside to the system's desktop and brings it back over its display. */
export function createDesktopMode(host: DesktopModeHost) {
  const linux = host.platform === "linux";
  const screen = createScreenCover(host.platform, host.displayBounds);
  const reveal = createRepeatedCheck();
  const returned = createRepeatedCheck();
  let place: Place = "board";
  let leftAt = Number.NEGATIVE_INFINITY;
  let settling: NodeJS.Timeout | undefined;

  const boardInFront = () => (place === "board" ? host.window() : null);

  /** How much smaller than its display the window is. */
  function shortfall(window: DesktopWindow) {
    const size = window.getBounds();
    const display = host.displayBounds();
    return { width: display.width - size.width, height: display.height - size.height };
  }

  function reportReturn(): void {
    returned.start((elapsed) => {
      const window = boardInFront();
      if (!window) return true;
      const { width, height } = shortfall(window);
      const covers = elapsed >= leastWaitMs && !window.isMinimized() && width <= 4 && height <= 4;
      // The page holds a board's key until it hears of the return.
      if (!covers && elapsed < returnedCapMs) return false;
      host.onReturned();
      return true;
    });
  }

  /** On Linux the window stays transparent while the window manager moves it about. */
  function revealWhenCovering(then: () => void): void {
    reveal.start((elapsed) => {
      const window = boardInFront();
      if (!window) return true;
      const inPlace = elapsed >= leastWaitMs && shortfall(window).height <= 2;
      if (!inPlace && elapsed < revealCapMs) return false;
      window.setOpacity(1);
      then();
      return true;
    });
  }

  function returnToBoard(window: DesktopWindow): void {
    place = "board";
    host.onAway(false);
    const finish = () => {
      host.resumeAi();
      reportReturn();
    };
    if (linux) window.setOpacity(0);
    screen.cover(window, true);
    window.focus();
    if (linux) revealWhenCovering(finish);
    else finish();
  }

  function stepAside(window: DesktopWindow): void {
    place = "down";
    leftAt = Number.NEGATIVE_INFINITY;
    host.onAway(true);
    host.hideAi();
    reveal.cancel();
    if (linux) window.setOpacity(0);
    screen.uncover(window);
    if (host.platform === "darwin") host.applyDockIcon();
    window.minimize();
  }

  return {
    /** Spreads the board over its display, unless it has stepped aside. */
    cover(): void {
      const window = boardInFront();
      if (window && !window.isMinimized()) screen.cover(window);
    },

    /** To the desktop, or back again once the board has settled there. */
    showDesktop(): void {
      const window = host.window();
      if (!window) return;
      returned.cancel();
      if (place === "board") {
        if (!window.isMinimized()) stepAside(window);
      } else if (place === "desktop" && window.isMinimized()) {
        if (linux) window.setOpacity(0);
        window.restore();
      }
    },

    requestLeaveDesktop(): void {
      const window = host.window();
      if (!window) return;
      const minimized = window.isMinimized();
      if (place === "board" && !minimized) {
        reportReturn();
        return;
      }
      place = "board";
      leftAt = performance.now();
      if (minimized) window.restore();
      else returnToBoard(window);
    },

    /** The program was called up by the system, as by a click on its dock icon. */
    activated(): void {
      const window = host.window();
      if (place !== "board" && window?.isMinimized()) window.restore();
    },

    minimized(): void {
      const window = host.window();
      if (!window) return;
      if (place === "board") {
        if (performance.now() - leftAt < leaveMs) window.restore();
        else host.onAway(true);
        return;
      }
      clearTimeout(settling);
      settling = setTimeout(() => {
        if (place === "down" && host.window()?.isMinimized()) place = "desktop";
      }, settleMs);
    },

    restored(): void {
      const window = host.window();
      if (!window) return;
      if (place === "down" && !linux) {
        // The system brought the window back while it was still going down.
        if (!window.isMinimized()) window.minimize();
        return;
      }
      returnToBoard(window);
    },

    leftFullScreen(): void {
      const window = host.window();
      if (!window) return;
      if (place === "board") {
        screen.cover(window);
      } else if (!window.isMinimized()) {
        screen.uncover(window);
        window.minimize();
      }
    },
  };
}
