/*
 * Chooses the edition from the process's arguments, its name and, in a packaged macOS app, its
 * Info.plist.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { app } from "electron";
import { classroomEdition, type Edition, isMeetingLaunch, meetingEdition } from "./edition.ts";

function bundleInfo(): string {
  if (!app.isPackaged || process.platform !== "darwin") return "";
  try {
    // The first ".." drops the executable's name, the second its folder.
    return readFileSync(join(app.getPath("exe"), "../../Info.plist"), "utf8");
  } catch {
    return "";
  }
}

export const launchedEdition = (): Edition =>
  isMeetingLaunch({ args: process.argv, appName: app.getName(), bundleInfo: bundleInfo() })
    ? meetingEdition
    : classroomEdition;
