import { existsSync } from "node:fs";
import { app, type BrowserWindow, nativeImage } from "electron";
import { resourceFile } from "./appFiles.ts";
import type { Edition } from "./edition.ts";

export function windowIcon({ icons }: Edition): string {
  const file = resourceFile(process.platform === "win32" ? icons.windows : icons.other);
  // An installed program keeps a copy beside its archive, where other programs can read it too.
  const unpacked = file.replace("app.asar", "app.asar.unpacked");
  return existsSync(unpacked) ? unpacked : file;
}

/** Linux taskbars take the icon from the window itself. */
export function applyWindowIcon(window: BrowserWindow, edition: Edition): void {
  if (process.platform !== "linux") return;
  const image = nativeImage.createFromPath(windowIcon(edition));
  if (!image.isEmpty()) window.setIcon(image);
}

export function applyDockIcon(edition: Edition): void {
  if (process.platform !== "darwin") return;
  const image = nativeImage.createFromPath(windowIcon(edition));
  if (!image.isEmpty()) app.dock?.setIcon(image);
}
