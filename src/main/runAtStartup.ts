import { app } from "electron";
import { linuxAutostart } from "./autostart.ts";
import type { Edition } from "./edition.ts";
import { windowIcon } from "./icons.ts";

/** Only an installed program starts with the computer. */
export function applyRunAtStartup(enabled: boolean, edition: Edition): void {
  if (!app.isPackaged) return;
  try {
    if (process.platform === "linux") {
      const places = {
        home: app.getPath("home"),
        // An AppImage runs from a folder that is gone afterwards.
        executable: process.env.APPIMAGE ?? app.getPath("exe"),
        icon: windowIcon(edition),
      };
      linuxAutostart(enabled, edition, places);
    } else if (app.getLoginItemSettings().openAtLogin !== enabled) {
      // Only for a change: on Windows this also switches on again what the person has switched off in the Task Manager.
      app.setLoginItemSettings({ openAtLogin: enabled });
    }
  } catch (error) {
    console.error("[main] the start with the computer can't be changed", error);
  }
}
