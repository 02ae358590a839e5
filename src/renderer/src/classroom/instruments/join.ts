/*
 * Creates the rulers from the page's document, history, view and settings, and registers their
 * command, picker panel, taker and language and rescale handlers with the page.
 */
import type { ClassroomPage } from "../feature.ts";
import type { MoreMenu } from "../menus/moreMenu.ts";
import { createRulers } from "./rulers.ts";

export function joinInstruments(page: ClassroomPage, moreMenu: Pick<MoreMenu, "setActive">): void {
  const { doc, history, settings, panels, takers } = page;
  const { canvas, view } = page.surface;
  const ruler = createRulers({
    canvas,
    doc,
    history,
    view,
    settings,
    // Asked anew at each call; an active shape taker rules it out even with the pen selected.
    penMode: () => page.tool() === "pen" && !takers.shape?.active(),
    onOpen: (open) => moreMenu.setActive("ruler", open),
  });

  page.add({
    commands: {
      ruler() {
        panels.makeRoomFor("instrumentPicker");
        ruler.panel.open();
      },
    },
    panels: { instrumentPicker: ruler.panel },
    takers: { ruler },
    onLanguage: ruler.panel.apply,
    onRescale: ruler.rescale,
  });
}
