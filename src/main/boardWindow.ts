import { app, type BrowserWindow, screen } from "electron";
import { channels } from "../shared/channels.ts";
import { preloadFile } from "./appFiles.ts";
import { push } from "./channels.ts";
import { createDesktopMode } from "./desktopMode.ts";
import { onDisplayChange } from "./displayChanges.ts";
import type { Edition } from "./edition.ts";
import { applyDockIcon, applyWindowIcon, windowIcon } from "./icons.ts";

import { createPageWindow, loadPage } from "./pageWindows.ts";

interface BoardWindowHost {
  edition: Edition;
  /** From then on the window may close, and nothing moves it any more. */
  quitting(): boolean;
  /** Gets the way to show the window once its page is ready. */
  onReady(show: () => void): void;
  onDesktop(away: boolean): void;
  onPageGone(): void;
}

export type BoardWindow = ReturnType<typeof createBoardWindow>;

/** A page that dies at every start must not keep the computer busy. */
const restartDelayMs = 1000;

/** The one window that shows a board page, over the whole of its display. */
export function createBoardWindow({ edition, quitting, onReady, onDesktop, onPageGone }: BoardWindowHost) {
  let window: BrowserWindow | null = null;
  let loaded = false;
  const movable = () => (quitting() ? null : window);

  const desktop = createDesktopMode({
    platform: process.platform,
    window: movable,
    displayBounds() {
      const { x, y } = window?.getBounds() ?? screen.getPrimaryDisplay().bounds;
      // The corner itself may lie on the edge between two displays.
      return screen.getDisplayNearestPoint({ x: x + 1, y: y + 1 }).bounds;
    },
    applyDockIcon: () => applyDockIcon(edition),
    hideAi: () => onDesktop(true),
    resumeAi: () => onDesktop(false),
    onAway(away) {
      if (window) push(window, channels.onDesktop, away);
    },
    onReturned() {
      if (window) push(window, channels.onDesktopReturned);
    },
  });

  function show(): void {
    if (process.platform === "darwin") {
      applyDockIcon(edition);
      movable()?.show();
      desktop.cover();
    } else {
      desktop.cover();
      movable()?.show();
    }
  }

  /** Covering would show a window that still waits for the splash. */
  function fit(): void {
    if (movable()?.isVisible()) desktop.cover();
  }

  function load(): void {
    const target = movable();
    if (target) loadPage(target, edition.boardPage, { v: app.getVersion() });
  }

  function open(backgroundColor: string): void {
    const opened = createPageWindow({
      ...screen.getPrimaryDisplay().bounds,
      show: false,
      frame: false,
      thickFrame: false,
      // Without a thick frame Windows knows no full screen, and a resizable window's edge takes no pen.
      resizable: process.platform !== "win32",
      // Windows would cut the board's corners off; on macOS the option stands in the way of full screen.
      roundedCorners: process.platform === "darwin",
      simpleFullscreen: true,
      closable: false,
      backgroundColor,
      icon: windowIcon(edition),
      webPreferences: { preload: preloadFile("board"), backgroundThrottling: false },
    });
    window = opened;
    applyWindowIcon(opened, edition);

    // Linux closes windows that aren't closable all the same.
    opened.on("close", (event) => {
      if (!quitting()) event.preventDefault();
    });
    const ignoreDisplays = onDisplayChange(fit);
    opened.on("closed", () => {
      ignoreDisplays();
      window = null;
      loaded = false;
    });
    opened.on("will-resize", (event) => event.preventDefault());
    opened.on("unmaximize", desktop.cover);
    // On Windows this comes while the window is still on its way.
    opened.on("leave-full-screen", () => setImmediate(desktop.leftFullScreen));
    opened.on("minimize", desktop.minimized);
    opened.on("restore", desktop.restored);
    opened.once("ready-to-show", () => {
      applyWindowIcon(opened, edition);
      onReady(show);
    });
    opened.webContents.on("did-finish-load", () => {
      loaded = true;
      // A page that takes the place of a dead one doesn't inherit its keys.
      if (opened.isFocused()) opened.webContents.focus();
    });
    // A dead page would go on covering the display, in a window that nobody can close.
    opened.webContents.on("render-process-gone", (_event, { reason }) => {
      console.error("[main] the board's page is gone:", reason);
      loaded = false;
      onPageGone();
      setTimeout(load, restartDelayMs);
    });
    load();
  }

  return {
    open,
    window: () => (window?.isDestroyed() ? null : window),
    /** The window once its page runs. */
    loadedWindow: () => (loaded && !window?.isDestroyed() ? window : null),
    /** Whether the keyboard belongs to a text field of its page. */
    isTyping: async (): Promise<boolean> =>
      window?.isFocused() === true &&
      (await window.webContents.executeJavaScript(
        'document.activeElement?.matches("textarea, input[type=text]") === true',
      )),
    showDesktop: desktop.showDesktop,
    requestLeaveDesktop: desktop.requestLeaveDesktop,
    activated: desktop.activated,

    /** What a second start of the program does. */
    bringToFront(): void {
      if (window?.isMinimized()) window.restore();
      else if (window?.isVisible()) window.focus();
    },
  };
}
