/*
 * Creates the settings panel, adds it to the classroom page and carries its changes to the board.
 * The softwareSettings command opens it after the other panels have made room.
 */
import { swapLayout2StrokeHalves } from "../../document/pages.ts";
import { setLanguage } from "../../language.ts";
import type { ClassroomPage } from "../feature.ts";
import type { BoardDetection } from "../writingBoards/join.ts";
import { createSettingsPanel } from "./settingsPanel.ts";

export function joinSettingsDialog(page: ClassroomPage, detection: BoardDetection): void {
  const { settings, roster, surface } = page;
  const panel = createSettingsPanel({
    ...detection,
    settings,
    roster,
    persist: page.persist,
    // The page hears of the new language once setLanguage is done, so that texts read in answer
    // are the new ones.
    onLanguage: () => void setLanguage(settings.language).then(() => page.tell("onLanguage")),
    onLayout2CrossProject() {
      // The boards let go of what they are writing, so that it changes sides with the rest.
      roster.touch();
      // Positions 1 and 2 are the left and right places of the second layout; without a board
      // there, no ink changes sides.
      const placedApart = roster.current().boards.some(({ position }) => position === 1 || position === 2);
      if (placedApart && swapLayout2StrokeHalves(page.doc, surface.canvas.clientWidth)) page.history.clear();
      surface.selection.clear();
      surface.paintStill();
      page.tell("onLookChanged");
    },
  });
  page.add({
    commands: {
      softwareSettings() {
        page.panels.makeRoomFor("settings");
        panel.open();
      },
    },
    panels: { settings: panel },
    onLanguage: panel.apply,
  });
}
