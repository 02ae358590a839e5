import { app, Menu } from "electron";
import type { Edition } from "./edition.ts";
import { text } from "./texts.ts";

/** Only macOS has a menu bar. Its hidden items make the editing keys work in text fields. */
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
  // macOS builds nothing under a hidden menu, but hidden items of a visible one keep their keys.
  const editing = roles.map((role) => ({ role, visible: false, acceleratorWorksWhenHidden: true }));
  Menu.setApplicationMenu(Menu.buildFromTemplate([{ label: name, submenu: [quit, ...editing] }]));
}
