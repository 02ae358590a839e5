import type { ClassroomPage } from "../feature.ts";
import { createAi, tellAiUnavailable } from "./session.ts";

/** Questions to a chat service about a region of the board, and its replies on the board. */
export function joinAi(page: ClassroomPage): void {
  if (!window.api) {
    page.add({ commands: { ai: tellAiUnavailable, aiModel: tellAiUnavailable } });
    return;
  }
  const { doc, history, settings, surface } = page;
  const ai = createAi(page.api, {
    doc,
    history,
    board: surface.canvas,
    boardColor: () => settings.boardColor,
    paint() {
      surface.paint();
      page.tell("onLookChanged");
    },
    selectText: (item) => page.selectArrived((selection) => selection.selectTexts([item])),
    selectImages: (items) => page.selectArrived((selection) => selection.selectImages(items)),
  });
  page.add({
    commands: { ai: ai.toolbar, aiModel: ai.openModels },
    // A snip would cover the cards for phones; the model dialog may stay beside them like any other.
    panels: { ai: { isOpen: ai.hasUi, close: ai.closeUi, isPinned: () => !ai.snipping() } },
    takers: { aiSnip: { active: ai.snipping, takes: ai.takesHid, feed: ai.feedHid, drop: ai.dropHid } },
    onAiKey: ai.shortcut,
    onDesktop(away) {
      // Also when the system puts the board away: its boards go on reporting fingers.
      if (away && ai.snipping()) ai.closeUi();
    },
    onLanguage: ai.apply,
    onResize: ai.apply,
  });
}
