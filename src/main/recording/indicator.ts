import { type BrowserWindow, screen } from "electron";
import { twoDigits } from "../../shared/twoDigits.ts";
import { onDisplayChange } from "../displayChanges.ts";
import { createPageWindow } from "../pageWindows.ts";
import page from "./indicator.html?raw";

/** The red dot and the clock above everything else, also while the board is on the desktop. */
interface Indicator {
  show(): Promise<void>;
  hide(): void;
  /** Lets its window close with the program. */
  release(): void;
}

const size = { width: 200, height: 48 };
const inset = 15;

function clockText(elapsedMs: number): string {
  const seconds = Math.floor(elapsedMs / 1000);
  return [Math.floor(seconds / 60), seconds % 60].map(twoDigits).join(":");
}

export function createIndicator(boardWindow: () => BrowserWindow | null): Indicator {
  let indicator: { window: BrowserWindow; loaded: Promise<void> } | undefined;
  let held = false;
  /** The recording that is shown; a hide may come while the page still loads. */
  let showing: { clock?: NodeJS.Timeout } | undefined;

  function place(): { x: number; y: number } {
    const board = boardWindow()?.getBounds();
    const { workArea } = board
      ? screen.getDisplayNearestPoint({ x: board.x + 1, y: board.y + 1 })
      : screen.getPrimaryDisplay();
    return {
      x: Math.round(workArea.x + workArea.width - inset - size.width),
      y: Math.round(workArea.y + inset),
    };
  }

  function open() {
    const window = createPageWindow({
      ...size,
      ...place(),
      show: false,
      frame: false,
      thickFrame: false,
      hasShadow: false,
      roundedCorners: false,
      transparent: true,
      resizable: false,
      movable: false,
      minimizable: false,
      maximizable: false,
      fullscreenable: false,
      focusable: false,
      skipTaskbar: true,
      alwaysOnTop: true,
      webPreferences: { sandbox: true, contextIsolation: true },
    });
    window.on("close", (event) => {
      if (held) event.preventDefault();
    });
    window.on("closed", () => {
      indicator = undefined;
      hide();
    });
    try {
      window.setAlwaysOnTop(true, "screen-saver");
      // Without the last option macOS would take the program out of the Dock, and the board off the screen with it.
      window.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true, skipTransformProcessType: true });
    } catch {
      // It stays on top in the plain way.
    }
    return { window, loaded: window.loadURL(`data:text/html;charset=utf-8,${encodeURIComponent(page)}`) };
  }

  /** On Linux a window that is placed or shown takes the mouse again. */
  const letClicksThrough = (window: BrowserWindow) => window.setIgnoreMouseEvents(true);

  function toCorner(window: BrowserWindow): void {
    window.setBounds({ ...size, ...place() });
    letClicksThrough(window);
  }

  async function show(): Promise<void> {
    clearTimeout(showing?.clock);
    const shown: NonNullable<typeof showing> = {};
    const startedAt = performance.now();
    showing = shown;
    held = true;
    indicator ??= open();
    const { window, loaded } = indicator;
    toCorner(window);
    await loaded;
    if (showing !== shown) return;

    function tick(): void {
      const elapsed = performance.now() - startedAt;
      const script = `document.getElementById("time").textContent = "${clockText(elapsed)}"`;
      window.webContents.executeJavaScript(script).catch(() => {});
      // An interval would drift, and now and then skip a second.
      shown.clock = setTimeout(tick, 1000 - (elapsed % 1000));
    }
    tick();
    if (!window.isVisible()) window.showInactive();
    letClicksThrough(window);
    window.moveTop();
  }

  function hide(): void {
    clearTimeout(showing?.clock);
    showing = undefined;
    indicator?.window.hide();
  }

  onDisplayChange(() => {
    if (showing && indicator) toCorner(indicator.window);
  });
  return {
    // The recording goes on without it.
    show: () => show().catch((error) => console.error("[recording] no indicator", error)),
    hide,
    release() {
      held = false;
      hide();
    },
  };
}
