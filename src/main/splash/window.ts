import { app, type BrowserWindow, screen } from "electron";
import type { Edition } from "../edition.ts";
import { windowIcon } from "../icons.ts";
import { createPageWindow, loadPage } from "../pageWindows.ts";
import { clipWindow } from "./clipWindow.ts";
import { createSplashGate } from "./gate.ts";

const width = 640;
const height = 400;

function createWindow(edition: Edition): BrowserWindow {
  const area = screen.getPrimaryDisplay().workArea;
  const linux = process.platform === "linux";
  return createPageWindow({
    x: Math.round(area.x + (area.width - width) / 2),
    y: Math.round(area.y + (area.height - height) / 2),
    width,
    height,
    show: false,
    frame: false,
    thickFrame: process.platform === "win32",
    transparent: linux,
    hasShadow: !linux,
    backgroundColor: linux ? "#00000000" : edition.splash.color,
    resizable: false,
    movable: false,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    closable: false,
    skipTaskbar: true,
    alwaysOnTop: true,
    icon: windowIcon(edition),
    webPreferences: { sandbox: true, backgroundThrottling: false },
  });
}

/** The picture that a start shows while the board's page gets ready. */
export function createSplash(edition: Edition) {
  let window: BrowserWindow | null = null;

  /** The splash page does the rest by its style sheet. */
  const markPage = (name: "leave" | "flat") =>
    window?.webContents
      .executeJavaScript(`document.documentElement.classList.add("${name}")`)
      .catch((error) => {
        // A splash that closes before its page has answered is no fault.
        if (window) console.error("[main] the splash page can't be changed", error);
      });

  const gate = createSplashGate({
    startFade: () => markPage("leave"),
    closeSplash() {
      window?.destroy();
      window = null;
    },
  });

  async function reveal(opened: BrowserWindow): Promise<void> {
    const { color, cornerRadius } = edition.splash;
    if (process.platform === "linux" && !(await clipWindow(opened, cornerRadius))) {
      if (window) window.setBackgroundColor(color);
      await markPage("flat");
    }
    if (!window) return;
    window.show();
    gate.splashShown();
  }

  return {
    open(language: string): void {
      const opened = createWindow(edition);
      window = opened;
      gate.splashOpened();
      opened.once("ready-to-show", () => reveal(opened));
      loadPage(opened, edition.splash.page, { lang: language, v: app.getVersion(), shell: process.platform });
    },
    /** Shows the board as soon as its page is ready and the splash has had its time. */
    boardReady: gate.boardReady,
  };
}
