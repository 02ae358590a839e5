/*
 * Works out from the platform and the environment where a person's usual folders and the running
 * executable lie, reading everything anew at each call.
 */
import { readFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";

type Folder = "home" | "appData" | "desktop" | "documents" | "downloads" | "temp" | "exe";

/** Linux desktops let people move these folders and note them in a file. */
function linuxUserFolder(settings: string, key: string, usual: string): string {
  try {
    const lines = readFileSync(join(settings, "user-dirs.dirs"), "utf8");
    // The m flag lets ^ match at the start of each line. A line XDG_DESKTOP_DIR="$HOME/Tisch"
    // gives /home/me/Tisch for a home of /home/me; an empty value falls through to the usual name.
    const path = new RegExp(`^XDG_${key}_DIR="(.*)"`, "m").exec(lines)?.[1];
    if (path) return path.replace("$HOME", homedir());
  } catch {
    // Most machines without a desktop have no such file.
  }
  return join(homedir(), usual);
}

export function systemFolders(): Record<Folder, string> {
  const home = homedir();
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  // Any platform but these two gives undefined, which below leads to the XDG settings folder and
  // to the look into user-dirs.dirs.
  const appData = {
    win32: APPDATA ?? join(home, "AppData/Roaming"),
    darwin: join(home, "Library/Application Support"),
  }[process.platform as string];
  const settings = appData ?? XDG_CONFIG_HOME ?? join(home, ".config");
  const user = (key: string, usual: string) =>
    appData ? join(home, usual) : linuxUserFolder(settings, key, usual);
  return {
    home,
    appData: settings,
    desktop: user("DESKTOP", "Desktop"),
    documents: user("DOCUMENTS", "Documents"),
    downloads: user("DOWNLOAD", "Downloads"),
    temp: tmpdir(),
    exe: process.execPath,
  };
}
