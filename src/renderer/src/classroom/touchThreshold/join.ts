/*
 * Registers the `touchThreshold` command and panel with the page; one dialog, built up front,
 * edits the page's settings, and its commit persists both thresholds.
 */
import { contactSizeAvailable } from "../contactSize.ts";
import type { ClassroomPage } from "../feature.ts";
import { createTouchThresholdDialog } from "./touchThresholdDialog.ts";

export function joinTouchThreshold(page: ClassroomPage): void {
  const { settings } = page;
  const dialog = createTouchThresholdDialog(
    settings,
    () => settings.boardColor,
    () =>
      page.persist({
        mainScreenEraserThreshold: settings.mainScreenEraserThreshold,
        largePenContactDiameterThreshold: settings.thickPenThreshold,
      }),
  );
  page.add({
    commands: {
      touchThreshold() {
        // Returning before `makeRoomFor` leaves the other panels as they are when no contact size
        // can be had.
        if (!contactSizeAvailable()) return;
        page.panels.makeRoomFor("touchThreshold");
        dialog.open();
      },
    },
    panels: { touchThreshold: { close: dialog.dismiss, isOpen: dialog.isOpen } },
    onLanguage: dialog.apply,
  });
}
