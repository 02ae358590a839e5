import type { ClassroomPage } from "../feature.ts";
import { createBackgroundDialog } from "./backgroundDialog.ts";

export function joinBackground(page: ClassroomPage): void {
  const { settings } = page;
  const dialog = createBackgroundDialog(
    () => ({ color: settings.boardColor, grid: settings.boardGrid }),
    (boardColor, boardGrid) => {
      Object.assign(settings, { boardColor, boardGrid });
      page.tell("onBackground");
      page.tell("onLookChanged");
    },
    () => page.persist({ boardColor: settings.boardColor, boardGrid: settings.boardGrid }),
  );
  function open() {
    page.panels.makeRoomFor("background");
    dialog.open();
  }
  page.add({
    commands: { background: open, grid: open, boardSettings: open },
    panels: { background: { close: dialog.dismiss, isOpen: dialog.isOpen } },
    onLanguage: dialog.apply,
  });
}
