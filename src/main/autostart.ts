import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { x11Switch } from "./displayServer.ts";
import type { Edition } from "./edition.ts";

interface AutostartPlaces {
  home: string;
  executable: string;
  icon: string;
}

/** Linux desktops start what has an entry in this folder. */
export function linuxAutostart(enabled: boolean, edition: Edition, places: AutostartPlaces): void {
  const file = join(places.home, ".config/autostart", `${edition.windowClass}.desktop`);
  // Also before it is written anew: a link would be followed.
  rmSync(file, { force: true });
  if (!enabled) return;
  const lines = [
    "[Desktop Entry]",
    "Type=Application",
    `Name=${edition.name}`,
    `Comment=${edition.name}`,
    `Exec="${places.executable}" ${x11Switch}${edition.meeting ? " --meeting" : ""}`,
    `Icon=${places.icon}`,
    "Terminal=false",
    "X-GNOME-Autostart-enabled=true",
    `StartupWMClass=${edition.windowClass}`,
  ];
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, lines.map((line) => `${line}\n`).join(""));
}
