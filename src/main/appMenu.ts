import { app, Menu } from "electron";
import type { Edition } from "./edition.ts";
import { text } from "./texts.ts";

/** Only macOS has a menu bar. Its hidden menu makes the editing keys work in text fields. */
export function installAppMenu({ name }: Edition): void {
  if (process.platform !== "darwin") {
    Menu.setApplicationMenu(null);
    return;
  }
  const quit = { label: text("menu.quit_app", name), accelerator: "Command+Q", click: () => app.quit() };
  const roles = [
    "undo",
    "redo",
    "cut",
    "copy",
    "paste",
    "pasteAndMatchStyle",
    "delete",
    "selectAll",
  ] as const;
  Menu.setApplicationMenu(
    Menu.buildFromTemplate([
      { label: name, submenu: [quit] },
      { label: "Edit", visible: false, submenu: roles.map((role) => ({ role })) },
    ]),
  );
}
