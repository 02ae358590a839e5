import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { linuxAutostart } from "./autostart.ts";
import { meetingEdition } from "./edition.ts";

test("the Linux desktop entry comes and goes with the setting", () => {
  const home = mkdtempSync(join(tmpdir(), "home-"));
  const file = join(home, ".config/autostart/orvanta.desktop");
  const places = { home, executable: "/opt/My App/orvanta", icon: "/opt/icon.png" };
  linuxAutostart(false, meetingEdition, places);
  linuxAutostart(true, meetingEdition, places);
  expect(readFileSync(file, "utf8")).toBe(`[Desktop Entry]
Type=Application
Name=Orvanta
Comment=Orvanta
Exec="/opt/My App/orvanta" --ozone-platform=x11 --meeting
Icon=/opt/icon.png
Terminal=false
X-GNOME-Autostart-enabled=true
StartupWMClass=orvanta
`);
  linuxAutostart(false, meetingEdition, places);
  expect(existsSync(file)).toBe(false);
  rmSync(home, { recursive: true });
});
